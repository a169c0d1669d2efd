#pragma once

#include "Base/Utils/LQDelegateSlot.h"
#include "Widgets/Style/LQStyledView.h"
#include "Widgets/Text/LineEdit.h"

#include <QImage>

class LQButton;

// What a search field's owner hears and decides. Everything is optional.
struct LQSearchFieldDelegate {
    // A press into the text, and one on the magnifier.
    std::function<void()> didClick = {};
    std::function<void()> magnifyingButtonClicked = {};
    std::function<void()> didBeginEditing = {};
    std::function<void()> didEndEditing = {};
    std::function<void()> textDidChange = {}; // by typing or clearing, not by setText()

    // False refuses.
    std::function<bool()> shouldClear = {};
    std::function<bool(int start, int length, const QString& replacement)> shouldChangeText = {};
    std::function<bool()> shouldEndEditing = {}; // with a click elsewhere or the tab key

    // True lets the key do its usual work, false means it has done its own.
    std::function<bool()> shouldReturn = {};
    std::function<bool()> shouldMoveUp = {};
    std::function<bool()> shouldMoveDown = {};
    std::function<bool()> shouldDeleteBackward = {};
};

// The capsule with a magnifier at the left and, while there is text, a button
// that clears it at the right. Escape ends editing.
class LQSearchField : public LineEdit, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(QImage searchMaganifyingImage READ searchMaganifyingImage WRITE setSearchMaganifyingImage)
    Q_PROPERTY(QImage searchClearImage READ searchClearImage WRITE setSearchClearImage)
    Q_PROPERTY(QColor placeholderColor READ placeholderColor WRITE setPlaceholderColor)
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor)
    Q_PROPERTY(QColor barTintColor READ barTintColor WRITE setBarTintColor)
public:
    explicit LQSearchField(QWidget* parent = nullptr);

    void setSearchDelegate(const QObject* owner, LQSearchFieldDelegate functions);

    // Hides QLineEdit's, which would ask the delegate. What is being composed is dropped.
    void setText(const QString& text);
    // As it is shown: in one line, when several were pasted.
    QString text() const { return displayText(); }

    QImage searchMaganifyingImage() const { return magnifier_; }
    void setSearchMaganifyingImage(const QImage& image);
    QImage searchClearImage() const;
    void setSearchClearImage(const QImage& image);
    QColor placeholderColor() const;
    void setPlaceholderColor(const QColor& color);
    QColor textColor() const;
    void setTextColor(const QColor& color);
    QColor barTintColor() const { return barTint_; }
    void setBarTintColor(const QColor& color);
    void setBorder(double width, const QColor& color);

    // Where the text lies.
    QRect searchTextRect() const;

    QSize sizeHint() const override;
    void viewDidChangeStyle() override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    friend class TypingGuard;
    bool mayChangeTo(const QString& text) const;
    void endComposing();
    void clearByUser();
    bool isMagnifier(const QPointF& point) const;

    LQDelegateSlot<LQSearchFieldDelegate> delegate_;
    LQButton* clearButton_;
    QImage magnifier_;
    QColor barTint_;
    QColor borderColor_;
    double borderWidth_ = 0;
    QString acceptedText_; // as it was before the change that is being decided
};
