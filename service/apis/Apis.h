#pragma once

#include "Gateway.h"
#include "MusicRecords.h"
#include "Users.h"

namespace service {

// Thrown by an API that says no.
struct Refusal {
    QString code;
    QString message;
};

// What an API is asked, and by whom.
struct ApiCall {
    const QJsonObject& model; // the arguments
    const QString& token;     // empty: nobody is signed in
    User& user;               // the guest then
    Users& users;
    MusicRecords records; // for this user

    // Clients send identifiers as numbers or texts.
    int integer(const char* name) const { return model[QLatin1String(name)].toVariant().toInt(); }
    QString text(const char* name) const { return model[QLatin1String(name)].toVariant().toString(); }
    std::vector<int> integers(const char* name) const;

    // Refuses whoever has no mobile number bound, as the law of some places asks.
    void needVerifiedUser() const;
};

// The gateway's APIs, one file a subject: each adds its own below.
//
// An API answers with its data or throws a Refusal. One runs at a time, so that
// what they keep needs no lock of its own.
class Apis {
public:
    using Answer = std::function<QJsonValue(const ApiCall& call)>;

    Apis(Gateway& gateway, httplib::Server& server, const std::string& baseUrl);

    // The name without its "wexo.", in lower case. Refuses tokens that don't count any more.
    void add(const std::string& api, Answer answer) { add(api, std::move(answer), false); }
    // For signing in, which a client may do with an old token in its hands.
    void addOpen(const std::string& api, Answer answer) { add(api, std::move(answer), true); }

    Gateway& gateway;
    httplib::Server& server; // for pages that belong to a subject
    const QString baseUrl;
    Users users;
    std::mutex mutex; // held while an API runs; pages take it themselves

private:
    void add(const std::string& api, Answer answer, bool open);
};

void addAccountApis(Apis& apis);
void addCatalogueApis(Apis& apis);
void addCommentApis(Apis& apis);
void addFavoriteApis(Apis& apis);
void addListApis(Apis& apis);
void addRadioApis(Apis& apis);
void addSearchApis(Apis& apis);
void addSharingApis(Apis& apis);
void addSignInApis(Apis& apis);
void addSongApis(Apis& apis);
void addSystemApis(Apis& apis);

} // namespace service
