#include "Apis.h"

#include <QDateTime>

// What people say about songs.
namespace service {
namespace {

QJsonObject comment(const QString& name, const QString& message, const QDateTime& when) {
    return {{"nickName", name}, {"message", message}, {"gmtCreate", when.toMSecsSinceEpoch()}};
}

QJsonArray firstComments(int songId) {
    static const std::pair<const char*, const char*> said[] = {
        {"阿岚", "下雨天循环了一下午"},
        {"Marta", "The bass line in the second half!"},
        {"北窗", "第一次听是在末班车上"},
        {"老周", "鼓点很舒服，适合跑步"},
        {"Juno", "Found this by accident, staying for the album."}};
    QJsonArray comments;
    for (int i = 0; i < 3; ++i) {
        const auto& [name, message] = said[(songId + i) % std::size(said)];
        comments.append(comment(name, message, QDateTime({2024, 5, 20 - i}, {20, 0})));
    }
    return comments;
}

} // namespace

void addCommentApis(Apis& apis) {
    const auto comments = std::make_shared<std::map<int, QJsonArray>>(); // the newest first
    const auto of = [comments](const ApiCall& call) -> QJsonArray& {
        const int songId = call.integer("songId");
        return comments->try_emplace(songId, firstComments(songId)).first->second;
    };
    apis.add("nimbara.music.commentservice.getcomments", [of](const ApiCall& call) {
        return QJsonObject{{"comments", of(call)}};
    });
    apis.add("nimbara.music.commentservice.addcomment", [of](const ApiCall& call) {
        call.needVerifiedUser();
        const QString message = call.text("message").trimmed();
        if (message.isEmpty() || !find(songs(), call.integer("songId")))
            throw Refusal{"FAIL_BIZ_COMMENT", "评论失败"};
        const QString name = call.user.name.isEmpty() ? QStringLiteral("访客") : call.user.name;
        const QJsonObject added = comment(name, message, QDateTime::currentDateTime());
        of(call).prepend(added);
        return added;
    });
}

} // namespace service
