#pragma once

class PlinthStore;

// Packages shipped with the application, so that pages are there before the
// first download. The archive holds "h5-prefixes.gsc" (rules), "h5-apps.gsc"
// (the table of its apps) and a folder for each: name/version.
namespace PlinthPreload {

// Once for each version of the application; what fails or is cut off is tried again at
// the next starts. Blocks. False: there was nothing to do, or it failed.
bool install(PlinthStore& store);
void reset(PlinthStore& store); // the next call installs again

} // namespace PlinthPreload
