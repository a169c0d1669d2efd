#pragma once

#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/LQStyledView.h"

#include <QTabBar>
#include <QWheelEvent>

// A strip of words of which one is chosen. Segments, selection and signals are
// QTabBar's: addTab(), currentIndex(), currentChanged().
class LQSegmentedControl : public QTabBar, public LQStyledView {
    Q_OBJECT
    Q_PROPERTY(LQTextStyle titleTextAttributes READ titleTextAttributes WRITE setTitleTextAttributes)
    Q_PROPERTY(
        LQTextStyle hoverTitleTextAttributes READ hoverTitleTextAttributes WRITE setHoverTitleTextAttributes)
    Q_PROPERTY(LQTextStyle selectedTitleTextAttributes READ selectedTitleTextAttributes WRITE
                   setSelectedTitleTextAttributes)
public:
    explicit LQSegmentedControl(QWidget* parent = nullptr);

    const LQTextStyle& titleTextAttributes() const { return normal_; }
    void setTitleTextAttributes(const LQTextStyle& attributes);
    const LQTextStyle& hoverTitleTextAttributes() const { return hover_; }
    void setHoverTitleTextAttributes(const LQTextStyle& attributes);
    // Go before those of the hovered segment.
    const LQTextStyle& selectedTitleTextAttributes() const { return selected_; }
    void setSelectedTitleTextAttributes(const LQTextStyle& attributes);

protected:
    QSize tabSizeHint(int index) const override;
    QSize minimumTabSizeHint(int index) const override { return tabSizeHint(index); }
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    // The page under it scrolls on; a choice takes a click.
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }

private:
    void assign(LQTextStyle& field, const LQTextStyle& attributes);

    LQTextStyle normal_, hover_, selected_;
    int hovered_ = -1;
};
