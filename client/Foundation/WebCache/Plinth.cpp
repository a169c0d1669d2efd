#include "Plinth.h"

#include "Update/PlinthPreload.h"

Plinth::Plinth(const PlinthSettings& settings) : store_(settings) {
    background_.async([this] { PlinthPreload::install(store_); });
}

Plinth::~Plinth() = default;

void Plinth::waitForPreload() {
    background_.sync([] {});
}

bool Plinth::isResourceInstalled(const QString& url) {
    return isServing() && PlinthResourceReader::isResourceInstalled(store_, url);
}

PlinthResponse Plinth::resourceContentForURL(const QString& url) {
    return isServing() ? PlinthResourceReader::resourceContentForURL(store_, url) : PlinthResponse();
}
