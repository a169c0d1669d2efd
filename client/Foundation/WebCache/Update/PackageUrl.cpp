#include "PackageUrl.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

quint64 packageEncryption(const PlinthAppConfig& app, const PlinthCommonConfig& common,
                          const PlinthSettings& settings) {
    const bool mayBeHidden =
        common.supportAppDecryption && settings.environment != PlinthSettings::PreRelease && !app.preview;
    return mayBeHidden ? app.encryptionType() : 0;
}

QString packageUrl(const PlinthAppConfig& app, const PlinthCommonConfig& common,
                   const PlinthSettings& settings) {
    const auto firstOf = [](const QStringList& prefixes) {
        const auto found =
            std::ranges::find_if(prefixes, [](const QString& text) { return !text.isEmpty(); });
        return found == prefixes.end() ? QString() : *found;
    };
    const QString prefix = app.preview
                               ? firstOf({common.packageZipPreviewPrefix, settings.zipPreviewPrefix})
                               : firstOf({app.zipPrefix, common.packageZipPrefix, settings.zipPrefix});
    if (prefix.isEmpty() || app.version.isEmpty() || app.seq == 0)
        return {};
    switch (packageEncryption(app, common, settings)) {
    case 0: {
        // Packages under development change without a new number.
        const QString fresh =
            app.preview ? u"?v=%1"_s.arg(QRandomGenerator::global()->generate()) : QString();
        return u"%1app/%2/app-%3%4.zip%5"_s.arg(prefix, app.name, QString::number(app.seq),
                                                app.isIncrement() ? u"-incr"_s : QString(), fresh);
    }
    case PlinthAppConfig::encryptedA:
        return u"%1img/%2/%3%4.png"_s.arg(prefix, app.name, app.isIncrement() ? u"i/"_s : QString(),
                                          QString::number(app.seq));
    default:
        return {};
    }
}
