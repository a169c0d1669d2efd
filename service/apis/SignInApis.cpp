#include "Apis.h"

#include "QrCode.h"

#include <QDateTime>
#include <QRandomGenerator>
#include <QUrl>

// Signing in, signing up and binding a number. Text messages aren't sent: the
// code is always 123456. The page /phone plays the phone that scans codes.
namespace service {
namespace {

const QString rightCode = "123456";

// What clients are told of a sign-in by scanning.
enum ScanState { Waiting = 10000, Scanned = 10001, Expired = 10004, Confirmed = 10006 };

struct Scan {
    QString token;
    ScanState state = Waiting;
    QString account = {};
};

void checkCode(const QString& code) {
    if (code != rightCode)
        throw Refusal{"FAIL_BIZ_SMS_CODE_ERROR", "验证码错误"};
}

User& userOf(const ApiCall& call, const char* account) {
    User* const user = call.users.byAccount(call.text(account));
    if (!user)
        throw Refusal{"FAIL_BIZ_ACCOUNT_NOT_EXIST", "账号不存在"};
    return *user;
}

QJsonObject signIn(const ApiCall& call, const User& user) {
    return {{"accessToken", call.users.signIn(user)},
            {"expires", double(QDateTime::currentDateTimeUtc().addMonths(1).toMSecsSinceEpoch())},
            {"userId", user.id}};
}

void addPhone(Apis& apis, const std::shared_ptr<std::vector<Scan>>& scans) {
    apis.server.Get("/phone", [](const httplib::Request&, httplib::Response& response) {
        response.set_content(R"html(<!doctype html><meta charset=utf-8><title>Phone</title>
<style>body{font:16px sans-serif;max-width:20em;margin:2em auto}button{display:block;width:100%;margin:.5em 0;padding:.7em}</style>
<h1>A phone</h1><p>It scans the code that a client shows now.
<button onclick="tell('state=10001')">Scan</button>
<button onclick="tell('state=10006&account=13800000000')">Sign in</button>
<button onclick="tell('state=10006&account=13800000030')">Sign in as a member</button>
<button onclick="tell('state=10004')">Let the code expire</button>
<script>const tell = what => fetch('/phone?' + what, {method: 'POST'})</script>)html",
                             "text/html; charset=utf-8");
    });
    apis.server.Post("/phone", [&apis, scans](const httplib::Request& request, httplib::Response& response) {
        const std::lock_guard lock(apis.mutex);
        if (scans->empty()) {
            response.status = 404;
            return;
        }
        scans->back().state = ScanState(std::atoi(request.get_param_value("state").c_str()));
        scans->back().account = QString::fromStdString(request.get_param_value("account"));
    });
    apis.server.Get("/qrcode", [](const httplib::Request& request, httplib::Response& response) {
        const int side = std::atoi(request.get_param_value("w").c_str());
        response.set_content(drawQrCode(request.get_param_value("u"), side), "image/png");
    });
}

} // namespace

void addSignInApis(Apis& apis) {
    const std::string service = "nimbara.user.facade.pelorauserservice.";
    apis.addOpen(service + "login", [](const ApiCall& call) {
        const User& user = userOf(call, "account");
        if (user.password != call.text("password"))
            throw Refusal{"FAIL_BIZ_PASSWORD_ERROR", "账号或密码错误"};
        return signIn(call, user);
    });
    apis.addOpen("nimbara.user.facade.accountservice.logout", [](const ApiCall& call) {
        call.users.signOut(call.token);
        return QJsonObject{{"result", true}};
    });

    apis.addOpen(service + "validateloginmobile", [](const ApiCall& call) {
        return QJsonObject{{"result", call.users.byAccount(call.text("mobile")) != nullptr}};
    });
    apis.addOpen(service + "sendsmscode", [](const ApiCall&) { return QJsonObject{{"status", true}}; });
    apis.addOpen(service + "verifysmscode", [](const ApiCall& call) {
        return QJsonObject{{"result", call.text("code") == rightCode}};
    });
    apis.addOpen(service + "loginmobilesmscode", [](const ApiCall& call) {
        checkCode(call.text("smsCode"));
        return signIn(call, userOf(call, "mobile"));
    });
    apis.addOpen(service + "register", [](const ApiCall& call) {
        const QString account = call.text("account");
        checkCode(call.text("validateCode"));
        if (account.isEmpty() || call.users.byAccount(account))
            throw Refusal{"FAIL_BIZ_ACCOUNT_EXIST", "该手机号已注册"};
        return signIn(call, call.users.add({.account = account, .password = call.text("password")}));
    });
    apis.add(service + "bindmobile", [](const ApiCall& call) {
        checkCode(call.text("validateCode"));
        call.user.verified = true;
        return QJsonObject{{"result", true}};
    });
    apis.addOpen(service + "getcountrycode", [](const ApiCall&) {
        QJsonArray countries;
        const std::tuple<const char*, const char*, int> known[] = {
            {"中国大陆", "86", 9}, {"中国香港", "852", 8}, {"日本", "81", 3}, {"France", "33", 1}};
        for (const auto& [name, prefix, common] : known)
            countries.append(QJsonObject{
                {"name", name}, {"code", QString("+") + prefix}, {"prefix", prefix}, {"common", common}});
        return QJsonObject{{"countryCodeVOs", countries}};
    });

    const auto scans = std::make_shared<std::vector<Scan>>();
    addPhone(apis, scans);
    apis.addOpen("nimbara.user.qrcodeservice.generateqrcode", [scans](const ApiCall& call) {
        scans->push_back({QString::number(QRandomGenerator::global()->generate64(), 16)});
        const QString page = call.records.baseUrl + "/phone?lgToken=" + scans->back().token;
        return QJsonObject{{"url", call.records.baseUrl + "/qrcode?w=400&u=" + QUrl::toPercentEncoding(page)},
                           {"lgToken", scans->back().token}};
    });
    apis.addOpen("nimbara.user.qrcodeservice.qrcodelogin", [scans](const ApiCall& call) {
        const auto scan = std::ranges::find(*scans, call.text("lgToken"), &Scan::token);
        if (scan == scans->end())
            return QJsonObject{{"code", Expired}};
        const User* const user = call.users.byAccount(scan->account);
        if (scan->state != Confirmed || !user)
            return QJsonObject{{"code", scan->state}};
        QJsonObject answer = signIn(call, *user);
        answer.remove("expires");
        answer["code"] = Confirmed;
        scans->erase(scan); // good for one sign-in
        return answer;
    });
}

} // namespace service
