#pragma once

// Removes what can be fetched again. Main thread; the work is done off it.
namespace CacheCleaning {

// At each start: files that last for one run only. What other modules write from
// now on stays.
void beginNewRun();

// On the listener's wish: pictures, files of this run, favourites as they are
// remembered here. Tells what came of it.
void clearAll();

} // namespace CacheCleaning
