#pragma once

#include "Widgets/Style/LQStyledView.h"

#include <QLabel>
#include <QTextLayout>

// A text in which parts have formats of their own.
struct LQAttributedString {
    QString text;
    QList<QTextLayout::FormatRange> formats;

    LQAttributedString() = default;
    LQAttributedString(const QString& plain) : text(plain) {}
    // Without a length: to the end.
    LQAttributedString& add(const QTextCharFormat& format, int start = 0, int length = -1);
    LQAttributedString& addColor(const QColor& color, int start = 0, int length = -1);
    friend bool operator==(const LQAttributedString&, const LQAttributedString&) = default;
};

// Text that is only read. Never taken for markup: song names come from outside.
// A text that doesn't fit ends in an ellipsis; with setWordWrap(true) it fills
// the height there is first.
class LQLabel : public QLabel, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor)
    Q_PROPERTY(bool highlighted READ isHighlighted WRITE setHighlighted)
public:
    explicit LQLabel(QWidget* parent = nullptr);
    explicit LQLabel(const QString& text, QWidget* parent = nullptr);

    // Hides QLabel's, which knows nothing of attributed texts.
    void setText(const QString& text);
    const LQAttributedString& attributedStringValue() const { return normalText_; }
    void setAttributedStringValue(const LQAttributedString& text);

    // Invalid: the palette's text colour.
    QColor textColor() const { return normalColor_; }
    virtual void setTextColor(const QColor& color);
    // Font and colour by name ("F12_CB0"), of the current style.
    void setTextStyle(const QString& name);
    QColor backgroundColor() const { return background_; }
    void setBackgroundColor(const QColor& color);

    // As in a selected row. A highlighted text goes before a highlighted colour.
    bool isHighlighted() const { return highlighted_; }
    void setHighlighted(bool highlighted);
    void setHighlightedTextColor(const QColor& color);
    void setHighlightedAttributedText(const LQAttributedString& text);

    // Room that the natural size asks for around the text; the text stays at its edge.
    void setContentEdgeInsets(const QMargins& insets);
    void setElideMode(Qt::TextElideMode mode);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override { return wordWrap(); }
    int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    // What is drawn in the present state.
    virtual LQAttributedString shownText() const;
    virtual QColor shownColor() const;

private:
    // All that the place of each letter depends on.
    struct Look {
        LQAttributedString text;
        QFont font;
        QSize size;
        Qt::Alignment alignment;
        bool wraps = false;
        Qt::TextElideMode elideMode = Qt::ElideRight;
        double scale = 0;
        bool operator==(const Look&) const = default;
    };
    QSizeF layOut(QTextLayout& layout, double width, double height) const;
    void layOutShown(const LQAttributedString& shown);

    struct {
        Look look;
        QTextLayout layout;
    } drawn_;

    LQAttributedString normalText_;
    LQAttributedString highlightedText_;
    QColor normalColor_;
    QColor highlightedColor_;
    QColor background_;
    QMargins insets_;
    Qt::TextElideMode elideMode_ = Qt::ElideRight;
    bool highlighted_ = false;
};
