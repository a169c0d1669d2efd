#pragma once

#include "Widgets/Base/LQView.h"

// Lies over a page that could not be fetched, and offers to try again.
class UnreachablePageView : public LQPrimaryBackgroundView {
    Q_OBJECT
public:
    explicit UnreachablePageView(QWidget* parent);

    void showWords(bool visible); // not while the page is on its way again

signals:
    void retry(); // the user wants it, or the network is back
};
