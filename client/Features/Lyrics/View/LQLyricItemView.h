#pragma once

#include "Document/LQLyricDataHandler.h"
#include "Widgets/Base/LQView.h"

#include <QPen>
#include <QTextLayout>

#include <optional>

// As settings keep it.
enum LyricAlignment : uint { LyricAlignLeft = 0, LyricAlignRight = 1, LyricAlignCenter = 2 };

// A row of a lyric with its translation below it. What has been sung shows in
// the highlight colour: on one line from left to right, in a wrapped text line by
// line. Only draws; the owner says how far the song is.
class LQLyricItemView : public LQView {
    Q_OBJECT
public:
    explicit LQLyricItemView(QWidget* parent = nullptr);

    void setText(const QString& text);
    void setTransText(const QString& text);
    void setOpenedTranslate(bool opened); // whether a translation is shown; no
    void setTextColor(const QColor& color);
    void setHighlightColor(const QColor& color);
    // Around the letters, where the ground may have any colour. Invalid: none.
    void setOutlineColor(const QColor& color);
    void setTextFont(const QFont& font);
    void setHighlightFont(const std::optional<QFont>& font); // none: the text's
    void setOpenTextLayerShadow(bool opened);                // a soft one behind the letters; no
    void setTextAlignment(uint alignment);                   // LyricAlignment; any other number is the centre
    // A text that is too long doesn't wrap: it shows its beginning in the first
    // half of its time, and then its end.
    void setInOneLine(bool oneLine);
    void setPercent(const LyricPercent& percent);

    QString text() const { return text_.layout.text(); }
    const QFont& textFont() const { return font_; }
    const LyricPercent& percent() const { return percent_; }

    static int heightForPreferredWidth(int width, double topBottomPadding, const QString& text,
                                       const QString& transText, const QFont& font);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    // What text of that colour is drawn with.
    virtual QPen ink(const QColor& color) const { return color; }

private:
    struct Block {
        QString text;
        QTextLayout layout;
        QSizeF size;

        void layOut(const QFont& font, double width, double alignment); // width below 0: on one line
    };

    bool setBlockText(Block& block, const QString& text); // whether it is a new one
    void layOut();
    bool showsTranslation() const;
    double alignmentFactor() const;
    QPointF placeOf(const Block& block, double top) const;
    double textTop() const;
    QRegion sungRegion() const;

    Block text_, transText_;
    Block highlightText_; // in use with a font of its own
    QFont font_;
    std::optional<QFont> highlightFont_;
    QColor textColor_;
    QColor highlightColor_;
    QColor outlineColor_;
    uint alignment_ = LyricAlignCenter;
    bool openedTranslate_ = false;
    bool inOneLine_ = false;
    LyricPercent percent_{0, 0};
    QRegion sung_; // of the view, in the highlight colour
};
