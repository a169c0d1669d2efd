/*
 * Installs one app from the preview address in three steps: the prefix rules, the app's
 * configuration, then its package. previewApp() wraps preview() in a queued operation that reports
 * each step through the callback. An error ends the chain early, and the final handler turns the
 * outcome into a last message.
 */
#include "PlinthPreviewContext.h"

#include "WebCache/Plinth.h"

using namespace Qt::StringLiterals;

namespace {

using Report = std::function<void(const QString&)>;

QZVOperation::Result preview(Plinth& plinth, const QString& name, const Report& report,
                             const std::stop_token& stop) {
    const QString base = plinth.store().settings.zipPreviewPrefix + u"app/"_s + name;
    report(u"1/3 更新应用前缀..."_s);
    if (const auto error = plinth.updater().updatePrefixWithURL(base + u"/app-prefix.gsc"_s, stop))
        return *error;
    report(u"1/3 更新应用前缀...成功"_s);

    report(u"2/3 更新应用配置..."_s);
    const QString url = base + u"/config/app.json"_s;
    const auto config = plinth.updater().downloadConfig(url, false, stop);
    if (const auto* const error = std::get_if<LQError>(&config))
        return *error;
    const auto& records = std::get<QJsonObject>(config);
    PlinthAppConfig app;
    // Only the first record counts, and its key goes in as the name. An empty answer leaves a
    // default app for the check below.
    if (!records.isEmpty())
        app = PlinthAppConfig::fromDictionary(records.begin().value().toObject(), records.begin().key());
    if (!app.hasSafeNames())
        return LQError{u"PlinthDevDomain"_s, 101, u"无效的应用配置: "_s + url, {}};
    // Marked before it is stored, as the stored entry is a copy; one of the same name is replaced.
    app.preview = true;
    (void)plinth.store().packages.updateSync(
        [&](PlinthPackageConfigBuilder& builder) { builder.config.apps.insert(app.name, app); });
    report(u"2/3 更新应用配置...成功"_s);

    report(u"3/3 更新应用..."_s);
    const auto update = plinth.updates().updateApp(name);
    if (!update)
        return {};
    // A fraction of 0.5 reads as 50.000000%.
    update->setProgressHandler(
        [report](double done) { report(u"3/3 更新应用...%1%"_s.arg(done * 100, 0, 'f', 6)); });
    return update;
}

} // namespace

bool previewApp(Plinth& plinth, const QString& appName, Report callback) {
    if (appName.isEmpty())
        return false;
    const auto operation =
        plinth.operations().operation([&plinth, appName, callback](const std::stop_token& stop) {
            return preview(plinth, appName, callback, stop);
        });
    // Attached before start(), so that a quick end isn't missed. The app is looked up only at the
    // end, to report what is installed by then.
    operation->finally([&plinth, appName, callback](const QZVOperation& finished) -> QZVOperation::Result {
        const auto app = plinth.store().app(appName);
        if (const auto error = finished.error())
            callback(u"预览应用失败: "_s + error->message);
        else if (app)
            callback(u"预加载应用 %1 更新到 seq：%2 version：%3"_s.arg(appName)
                         .arg(app->installedSeq)
                         .arg(app->installedVersion));
        return {};
    });
    operation->start();
    return true;
}
