#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QAbstractButton>
#include <QImage>
#include <QVariantAnimation>

// What a control shows in its present state; an invalid colour means "none of my own".
class LQButtonColoring {
public:
    virtual ~LQButtonColoring() = default;
    virtual QColor currentTitleColor() const = 0;
    virtual QColor currentBackgroundColor() const = 0;
};

// Return presses a button as Space does; false for other keys.
bool LQPressWithReturn(QAbstractButton& button, const QKeyEvent& key);

// The client's push button: a title and a picture on a coloured, rounded or
// clear background, with colours for each state. The states go before each
// other in this order: disabled, pressed, hovered, normal.
//
// Clicking doesn't take the keyboard focus; the tab key does. A button without a
// title needs setAccessibleName().
class LQButton : public QAbstractButton, public LQStyledView, public LQButtonColoring {
    Q_OBJECT
    Q_PROPERTY(QColor titleColor READ titleColor WRITE setTitleColor)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor)
public:
    enum ImagePosition { ImageLeft, ImageOnly, ImageAbove };

    explicit LQButton(QWidget* parent = nullptr);
    explicit LQButton(const QString& title, QWidget* parent = nullptr);

    QString title() const { return text(); }
    void setTitle(const QString& title) { setText(title); }
    QImage image() const { return restingImage_; }
    virtual void setImage(const QImage& image);
    // Takes the picture's place while the pointer is inside, until another picture comes.
    virtual void setHoverImage(const QImage& image);
    // The second picture, of a button that stands for something on or off. The
    // owner switches it; a click alone doesn't.
    void setAlternateImage(const QImage& image);
    bool isOn() const { return isChecked(); }
    void setOn(bool on);

    // Without a colour for the state, a title is drawn in the palette's text colour.
    QColor titleColor() const { return titleColors_.normal; }
    virtual void setTitleColor(const QColor& color);
    void setHighlightedTitleColor(const QColor& color);
    QColor disabledTitleColor() const { return titleColors_.disabled; }
    virtual void setDisabledTitleColor(const QColor& color);
    QColor hoverTitleColor() const { return titleColors_.hover; }
    virtual void setHoverTitleColor(const QColor& color);

    // Pressed and disabled fall back to the normal background.
    QColor backgroundColor() const { return backgroundColors_.normal; }
    void setBackgroundColor(const QColor& color);
    void setHighlightedBackgroundColor(const QColor& color);
    void setDisabledBackgroundColor(const QColor& color);

    double cornerRadius() const { return radius_; }
    void setCornerRadius(double points);
    // Font and colour by name ("F12_CB0"), of the current style.
    void setTitleStyle(const QString& name);
    void setHoverTitleColorName(const QString& key);
    // The gap between picture and title, which stand centred as one group.
    void setImageHugTitleSpacing(double points);
    void setImagePosition(ImagePosition position);
    void setAlignment(Qt::Alignment alignment);

    QColor currentTitleColor() const override;
    QColor currentBackgroundColor() const override;

    QSize sizeHint() const override;

protected:
    // Whether the pointer darkens the background; clear ones stay clear.
    virtual bool dimsBackgroundColorWhenHover() const;
    bool isHovered() const { return hovered_; }
    // The picture for the present state.
    virtual QImage currentImage() const;

    void paintEvent(QPaintEvent* event) override;
    void enterEvent(QEnterEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void nextCheckState() override {}

private:
    struct StateColors {
        QColor normal, highlighted, disabled, hover;
    };
    struct Parts {
        QRectF picture, title;
    };
    Parts layOutParts(QSizeF picture, const QString& title) const;
    void paintBackground(QPainter& painter) const;
    void assign(QColor& field, const QColor& color);
    void fadeHover(bool in);

    StateColors titleColors_;
    StateColors backgroundColors_;
    QImage restingImage_;
    QImage hoverImage_;
    QImage alternateImage_;
    double radius_ = 0;
    double spacing_ = 0;
    ImagePosition position_ = ImageLeft;
    Qt::Alignment titleAlignment_ = Qt::AlignCenter;
    bool hovered_ = false;
    bool showsHoverImage_ = false;
    QVariantAnimation hoverFade_;
};
