#pragma once

#include <QFile>
#include <QObject>
#include <QStringList>

namespace platform {

// One running client a session. The desktop, and a second start, reach the
// first through its bus name.
class SingleInstance : public QObject {
    Q_OBJECT
public:
    explicit SingleInstance(QObject* parent = nullptr);

    // False: another client runs and has taken the files (absolute paths or
    // URLs) or the desktop file's action over; this one should end. So it should
    // when another one runs that can't be reached, which standard error tells.
    [[nodiscard]] bool claim(const QStringList& files, const QString& actionName = {});

signals:
    void activated();                                // show yourself
    void openRequested(const QStringList& files);    // local paths or URLs
    void actionRequested(const QString& actionName); // an action of the desktop file

private:
    bool lock(); // the user's data, for this client

    QFile lock_;
};

} // namespace platform
