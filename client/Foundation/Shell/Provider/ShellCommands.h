#pragma once

#include "Shell/Command/LQCommandExecutor.h"

// The router's own commands. What each one does is in docs/commands.md.

class LQProxyCommand : public LQStaticCommand { // url
    void exec(const QVariantMap& param) override;
};

class LQSongCommand : public LQStaticCommand { // id: one or several, by commas
    void exec(const QVariantMap& param) override;
};

class LQArtistCommand : public LQStaticCommand { // id
    void exec(const QVariantMap& param) override;
};

class LQAlbumCommand : public LQStaticCommand { // id
    void exec(const QVariantMap& param) override;
};

class LQSearchCommand : public LQStaticCommand { // query, tab
    void exec(const QVariantMap& param) override;
};

class LQVIPCommand : public LQStaticCommand {
    void exec(const QVariantMap& param) override;
};

class LQToastCommand : public LQStaticCommand { // message, duration in seconds
    void exec(const QVariantMap& param) override;
};

// url: a web address, or "imgfile:" for a picture of the image folder
class LQImagePreviewCommand : public LQStaticCommand {
    void exec(const QVariantMap& param) override;
};

// Signs in, then runs the command that had to wait for it.
class LQAccountCommand : public LQStaticCommand {
    void exec(const QVariantMap& param) override;
};

class LQSharingCommand : public LQFunctionRouteCommand { // type, id
public:
    LQSharingCommand();
};

class LQDebuggingCommand : public LQFunctionRouteCommand {
public:
    LQDebuggingCommand();
};

// Web pages: with "_outside" in the browser, with "_alert" in an alert, else in
// the window.
class LQMacHttpURLCommandExecutor : public LQPluginCommandExecutor {
public:
    QStringList conformsToScheme() const override;
    void exec(const QString& url, const QVariantMap& param) override;
};
