#pragma once

#include "Widgets/Base/LQView.h"

class LQLabel;
class LQSpinner;

// What the window of an import shows: how many songs are in, which is next, a way out.
class LQLocalSongImportingVC : public LQView {
    Q_OBJECT
public:
    explicit LQLocalSongImportingVC(QWidget* parent = nullptr);

    void setCount(qsizetype success, qsizetype total);
    void setImportingSong(const QString& path);
    void viewDidChangeStyle() override;

signals:
    void cancelled();

private:
    LQLabel* titleLabel_;
    LQLabel* countLabel_;
    LQLabel* indicatorLabel_;
    LQSpinner* indicator_;
};
