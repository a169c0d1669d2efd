/*
 * Puts a list of countries to the left of a number input and keeps the chosen prefix. The list is
 * asked for on construction and again on each showing until it has arrived. A country set before
 * that is remembered and selected once the list is built.
 */
#include "LQMobileInput.h"

#include "Base/Core/LQLogFactory.h"
#include "Widgets/Menu/LQPopUpButton.h"

using namespace Qt::StringLiterals;

LQMobileInput::LQMobileInput(QWidget* parent) : LQInput(parent) {
    setPlaceholder(u"手机号"_s);
    fetchCountries();
}

void LQMobileInput::showEvent(QShowEvent* event) {
    LQInput::showEvent(event);
    fetchCountries(); // the service may have been away before
}

void LQMobileInput::fetchCountries() {
    // The order of the two tests counts: with the list in place fetching_ is left alone. Otherwise
    // it is set here and stops a second request while the first is under way.
    if (popUp_ || std::exchange(fetching_, true))
        return;
    repo_.fetchCountryCodes([this](const QVariantList& countries, const std::optional<LQError>& error) {
        // Reset on failure too, or the next showing couldn't ask again.
        fetching_ = false;
        if (error)
            LQLog(u"Default"_s, u"No country codes: %1"_s.arg(error->message));
        else
            showCountries(countries);
    });
}

void LQMobileInput::setMobile(const LQLoginRepo::Mobile& mobile) {
    country_ = mobile.country;
    setText(mobile.number);
    selectCountry();
}

// Runs once. prefixes_ gets one entry for each item in the same order, since the item's index is
// what leads back to the prefix.
void LQMobileInput::showCountries(const QVariantList& countries) {
    popUp_ = new LQPopUpButton;
    popUp_->setAccessibleName(u"国家或地区"_s);
    popUp_->setBorderWidth(0);
    popUp_->resize(68, height());
    QStringList codes;
    for (const QVariant& country : countries) {
        const QVariantMap entry = country.toMap();
        codes << entry[u"code"_s].toString();
        prefixes_ << entry[u"prefix"_s].toString();
        popUp_->addItem(entry[u"name"_s].toString() + u' ' + codes.last());
    }
    popUp_->setSelectedTitles(codes);
    // `activated` comes from the user's choice and not from setCurrentIndex, so selecting an item
    // in code leaves country_ as it was.
    connect(popUp_, &QComboBox::activated, this, [this](int index) { country_ = prefixes_.value(index); });
    selectCountry();
    setLeftView(popUp_);
    // Tab comes to the country first. Not behind the box itself, which hands on to the number.
    QWidget* before = previousInFocusChain();
    while (before != this && before->focusPolicy() == Qt::NoFocus)
        before = before->previousInFocusChain();
    setTabOrder(before, popUp_);
}

void LQMobileInput::selectCountry() {
    // An unknown or empty country gives -1, which becomes 0: the first item shows, but country_
    // keeps its value.
    if (popUp_)
        popUp_->setCurrentIndex(std::max(0, int(prefixes_.indexOf(country_))));
}
