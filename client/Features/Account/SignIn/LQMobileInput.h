#pragma once

#include "LQLoginRepo.h"
#include "Widgets/Form/LQInput.h"

class LQPopUpButton;

// A mobile number, with its country's code at the left once the service has
// said which there are.
class LQMobileInput : public LQInput {
    Q_OBJECT
public:
    explicit LQMobileInput(QWidget* parent = nullptr);

    // The country is empty until the user has chosen one or it was set, though
    // the first one shows.
    LQLoginRepo::Mobile mobile() const { return {text().trimmed(), country_}; }
    void setMobile(const LQLoginRepo::Mobile& mobile);

protected:
    void showEvent(QShowEvent* event) override;

private:
    void fetchCountries();
    void showCountries(const QVariantList& countries);
    void selectCountry();

    LQLoginRepo repo_;
    bool fetching_ = false;
    LQPopUpButton* popUp_ = nullptr;
    QStringList prefixes_;
    QString country_;
};
