// make-preload FILE: the pages that a client shows before it has reached any service.
#include "Packages.h"

#include <fstream>

int main(int, char** argv) {
    std::ofstream file(argv[1], std::ios::binary);
    file << service::packages::preload({{"pages", service::packages::site()}});
    return file.flush() ? 0 : 1;
}
