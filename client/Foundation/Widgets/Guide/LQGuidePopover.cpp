#include "LQGuidePopover.h"

#include "Widgets/Label/LQLabel.h"
#include "platform/UserDefaults.h"

#include <QApplication>
#include <QVBoxLayout>
#include <QWindow>

using namespace Qt::StringLiterals;

using platform::UserDefaults;

namespace {

const QString recordKey = u"guided-keys"_s;

QStringList record() {
    return UserDefaults::standard().value(recordKey).toStringList();
}

// Guides of versions that are neither asked for nor running will not show again.
void forgetOtherVersions(const QString& version) {
    const QStringList before = record();
    QStringList kept;
    for (const QString& guide : before) {
        const QString itsVersion = guide.mid(guide.lastIndexOf(u'@') + 1);
        if (itsVersion == version || itsVersion == QCoreApplication::applicationVersion())
            kept << guide;
    }
    if (kept.isEmpty())
        UserDefaults::standard().remove(recordKey);
    else if (kept.size() != before.size())
        UserDefaults::standard().setValue(recordKey, kept);
}

} // namespace

LQGuidePopover::LQGuidePopover(const QString& version, const QString& key)
    : LQPopover(ApplicationDefined), targetVersion_(version), guideKey_(key + u'@' + version) {
    setOverlayColor(QColor(0, 0, 0, 178));
    auto* const page = new QWidget;
    tips_ = new LQLabel(page);
    tips_->setTextColor(Qt::white);
    auto* const layout = new QVBoxLayout(page);
    layout->setContentsMargins(16, 8, 16, 8);
    layout->addWidget(tips_);
    setContentView(page);
    connect(this, &LQPopover::didClose, this, [this] {
        qApp->removeEventFilter(this);
        markShown();
    });
}

void LQGuidePopover::setTips(const QString& text) {
    tips_->setText(text);
}

bool LQGuidePopover::needsShow() const {
    if (targetVersion_ == QCoreApplication::applicationVersion())
        return !record().contains(guideKey_);
    forgetOtherVersions(targetVersion_);
    return false;
}

void LQGuidePopover::showRelativeToRect(const QRect& rect, QWidget* view, Qt::Edge preferredEdge) {
    if (!needsShow())
        return;
    LQPopover::showRelativeToRect(rect, view, preferredEdge);
    qApp->installEventFilter(this);
}

bool LQGuidePopover::eventFilter(QObject* watched, QEvent* event) {
    if (isVisible() && event->type() == QEvent::MouseButtonPress)
        close();
    return LQPopover::eventFilter(watched, event);
}

void LQGuidePopover::markShown() const {
    const QStringList shown = record();
    if (!shown.contains(guideKey_))
        UserDefaults::standard().setValue(recordKey, shown + QStringList(guideKey_));
}

// Whoever follows the hint, or passes it over, shouldn't have to click twice: the
// press that closes it goes on to what lies under the pointer.
void LQGuidePopover::mousePressEvent(QMouseEvent* event) {
    const QPointF place = event->globalPosition();
    LQPopover::mousePressEvent(event);
    QWidget* const under = isVisible() ? nullptr : QApplication::widgetAt(place.toPoint());
    if (!under)
        return;
    QWindow* const window = under->window()->windowHandle();
    QCoreApplication::postEvent(window,
                                new QMouseEvent(event->type(), window->mapFromGlobal(place), place,
                                                event->button(), event->buttons(), event->modifiers()));
}
