#pragma once

#include <QWidget>

class LQUser;

// The badges after a user's name: who they are, and their membership.
class LQUserIdentifiesView : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;

    void setUser(const LQUser& user);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString identity_; // pictures by name; null: none
    QString membership_;
};

// The user's level as a small plate.
class LQUserLevelView : public QWidget {
    Q_OBJECT
public:
    using QWidget::QWidget;

    void setLevel(qint64 level); // 0: none
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString text_;
};
