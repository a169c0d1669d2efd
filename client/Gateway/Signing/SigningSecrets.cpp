/*
 * Builds the signing secrets on first use, from an initializer that the build names.
 */
#include "Signing/SigningSecrets.h"

const SigningSecrets& SigningSecrets::builtIn() {
    static const SigningSecrets secrets =
#include PELORA_SIGNING_SECRETS
        ;
    return secrets;
}
