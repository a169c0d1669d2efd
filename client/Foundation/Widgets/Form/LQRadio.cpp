#include "LQRadio.h"

#include "Widgets/Base/LQFocusRing.h"
#include "Widgets/Button/LQButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"
#include "platform/NotificationCenter.h"

#include <QKeyEvent>
#include <QPainter>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {
constexpr int imageSize = 16;
constexpr int titleLeft = imageSize + 6;
} // namespace

template <class Button>
LQChoice<Button>::LQChoice(const QString& title, QWidget* parent, const QString& unchecked,
                           const QString& checked)
    : Button(title, parent), images_{LQImageUtils::imageNamed(unchecked), LQImageUtils::imageNamed(checked)} {
    this->setFont(LQStyle::currentStyle()->F12);
    this->setCursor(Qt::PointingHandCursor);
    this->setFocusPolicy(Qt::TabFocus);
    QObject::connect(this, &QAbstractButton::clicked, this, [this] {
        platform::NotificationCenter::defaultCenter().post(LQInputValueDidChangeNotification, this);
    });
}

template <class Button>
void LQChoice<Button>::setUncheckedImage(const QImage& image) {
    markCustomized("uncheckedImage");
    images_[0] = image;
    this->update();
}

template <class Button>
void LQChoice<Button>::setCheckedImage(const QImage& image) {
    images_[1] = image;
    this->update();
}

template <class Button>
void LQChoice<Button>::setAttributedTitle(const LQAttributedString& title) {
    attributedTitle_ = title;
    this->setText(title.text);
    this->update();
}

template <class Button>
void LQChoice<Button>::setTitleColor(const QColor& color) {
    titleColor_ = color;
    this->update();
}

template <class Button>
void LQChoice<Button>::setTitleStyle(const QString& name) {
    LQTextStyle::apply(name, *this, &LQChoice::setTitleColor);
}

template <class Button>
QSize LQChoice<Button>::sizeHint() const {
    const QFontMetrics metrics(this->font());
    const int title =
        this->text().isEmpty() ? imageSize : titleLeft + metrics.horizontalAdvance(this->text()) + 4;
    return {title, std::max(20, metrics.height() + 2)};
}

template <class Button>
void LQChoice<Button>::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (!this->isEnabled())
        painter.setOpacity(0.4);
    const QRectF picture(0, (this->height() - imageSize) / 2, imageSize, imageSize);
    painter.drawImage(picture, LQImageUtils::forTodaysScreens(images_[this->isChecked()]));
    if (this->isDown()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(255, 255, 255, 51));
        painter.drawRoundedRect(picture, 3, 3);
    }
    painter.setPen(titleColor_.isValid() ? titleColor_ : LQStyle::currentStyle()->CB0);
    const QRect title = this->rect().adjusted(titleLeft, 0, 0, 0);
    QTextLayout text(this->fontMetrics().elidedText(this->text(), Qt::ElideRight, title.width()),
                     this->font());
    if (attributedTitle_.text == this->text())
        text.setFormats(attributedTitle_.formats);
    text.beginLayout();
    QTextLine line = text.createLine();
    line.setNumColumns(int(text.text().size()));
    text.endLayout();
    text.draw(&painter, {double(title.x()), std::round((title.height() - line.height()) / 2)});
    LQDrawFocusRing(painter, this, title.adjusted(-4, 0, 0, 0), 4);
}

template class LQChoice<QRadioButton>;
template class LQChoice<QCheckBox>;

LQRadio::LQRadio(const QString& title, QWidget* parent)
    : LQChoice(title, parent, u"common-radio-normal"_s, u"common-radio-selected"_s) {
    // Exclusion goes by name, not by the parent that Qt would take.
    setAutoExclusive(false);
}

void LQRadio::nextCheckState() {
    // A click leaves a checked radio on; its group turns it off through here.
    if (group() || !isChecked())
        setChecked(!isChecked());
}

LQCheckBox::LQCheckBox(const QString& title, QWidget* parent)
    : LQChoice(title, parent, u"common-checkbox-unchecked"_s, u"common-checkbox-checked"_s) {}

void LQCheckBox::keyPressEvent(QKeyEvent* event) {
    if (!LQPressWithReturn(*this, *event))
        LQChoice::keyPressEvent(event);
}
