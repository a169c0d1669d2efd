#pragma once

#include <QWidget>

class LQKeyEquivalentManager;
class LQSettingComponentView;

// The settings page's content: its title and the sections below each other.
class LQSettingDocumentView : public QWidget {
    Q_OBJECT
public:
    explicit LQSettingDocumentView(LQKeyEquivalentManager& hotKeys, QWidget* parent = nullptr);

signals:
    void updateCheckRequested();

private:
    void add(const QString& title, LQSettingComponentView* section);

    int bottom_;
};
