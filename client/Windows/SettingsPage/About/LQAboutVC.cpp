/*
 * Builds a small page with the application's icon above a line with its version, both centred in
 * one column, and shows it in a modal window.
 */
#include "LQAboutVC.h"

#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQModalWindow.h"

#include <QApplication>
#include <QIcon>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

LQAboutVC::LQAboutVC() : LQTrackedPage(this) {
    setWindowTitle(u"关于Pelora"_s);
    auto* const icon = new LQImageView(QApplication::windowIcon().pixmap(96, 96).toImage());
    icon->setFixedSize(96, 96);
    // PELORA_COMMIT has to be a macro that gives a string literal, as QStringLiteral takes nothing
    // else.
    auto* const version = new LQPrimaryLabel(u"Pelora音乐 for Mac V%1 (%2)"_s.arg(
        QApplication::applicationVersion(), QStringLiteral(PELORA_COMMIT)));
    version->setFont(LQStyle::currentStyle()->F14);
    auto* const rows = new QVBoxLayout(this);
    rows->setContentsMargins(40, 76, 40, 40);
    rows->setSpacing(20);
    rows->addWidget(icon, 0, Qt::AlignCenter);
    rows->addWidget(version, 0, Qt::AlignCenter);
    resize(400, 260);
}

void LQAboutVC::showModalWindow() {
    // The window can live on the stack because show() comes back only after it has been closed.
    LQModalWindow window;
    window.setContentView(new LQAboutVC);
    window.show();
}

QString LQAboutVC::trk_pageName() const {
    return u"about"_s;
}
