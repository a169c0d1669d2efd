// table-bench [ROWS]: how long a list takes to open and to scroll by a frame,
// and how often that allocates. Run it on a desktop of its own:
// tests/support/desktop build/release/bench/table/table-bench
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Section/LQSectionHeaderView.h"
#include "Widgets/Section/LQTableView.h"
#include "Widgets/Style/LQStyle.h"

#include <QApplication>
#include <QListView>
#include <QScrollBar>
#include <QStringListModel>
#include <QWindow>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>

// Compares LQTableView with QListView on opening and on scrolling by small and large steps. A
// malloc of its own replaces the C library's and counts calls before passing them on to this
// function. Reading the counter before a scroll, after it and after painting splits the
// allocations between the two stages.
extern "C" void* __libc_malloc(size_t size);

// Atomic because other threads allocate too; it needs no constructor to run, so calls before
// main() are counted as well.
static std::atomic<long> allocations;

// Must not allocate itself, or it would call itself without end. Memory comes from glibc's
// allocator, so its free() fits; calloc() and realloc() aren't counted.
extern "C" void* malloc(size_t size) {
    allocations.fetch_add(1, std::memory_order_relaxed);
    return __libc_malloc(size);
}

namespace {

using Clock = std::chrono::steady_clock;

double since(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// The label on the right is made once per cell; a row that reuses the cell changes just the title.
class SongCell : public LQTableViewCell {
public:
    explicit SongCell(QWidget* parent) : LQTableViewCell(parent), length(new LQLabel("03:58")) {
        setAccessoryView(length);
    }
    LQLabel* length;
};

// The callbacks run after this returns, hence rows by value and static titles. Ten sections share
// the rows, rounded down: 105 rows become 100.
void fill(LQTableView& table, int rows) {
    static const QString titles[] = {QStringLiteral("松针电报"), QStringLiteral("Kettle in B Flat"),
                                     QStringLiteral("Пісня"), QStringLiteral("霓虹说明书 (Live)")};
    table.registerCell<SongCell>("song");
    table.setDataSource(&table, {
                                    .numberOfRowsInSection = [rows](int) { return rows / 10; },
                                    .cellForRowAtIndexPath =
                                        [&table](const LQIndexPath& path) {
                                            auto* cell = table.dequeueReusableCellWithIdentifier("song");
                                            cell->textLabel()->setText(titles[path.row % 4]);
                                            return cell;
                                        },
                                    .numberOfSections = [] { return 10; },
                                });
    table.setDelegate(&table, {
                                  .heightForHeaderInSection = [](int) { return 36; },
                                  .viewForHeaderInSection = [](int) { return new LQSectionHeaderView; },
                              });
}

// List can't be deduced from a lambda, so callers name it.
template <class List>
void measure(const char* name, int rows, int step, const std::function<void(List&)>& fillList) {
    std::vector<double> opened, frames;
    long moved = 0, painted = 0;
    for (int run = 0; run < 9; ++run) {
        const auto start = Clock::now();
        List list;
        fillList(list);
        list.resize(900, 700);
        list.show();
        // The window counts as open once the desktop exposes it and the repaint below is done.
        while (!list.windowHandle()->isExposed())
            QApplication::processEvents();
        list.repaint();
        opened.push_back(since(start));

        for (int i = 1; i <= 60; ++i) {
            const long before = allocations;
            const auto frame = Clock::now();
            // The last value is 60 times the step, 42000 for 700; a list too short for that stops
            // moving and makes the later frames cheap.
            list.verticalScrollBar()->setValue(i * step);
            const long between = allocations;
            // What the scroll made dirty is painted by the request that it posted.
            QApplication::sendPostedEvents();
            frames.push_back(since(frame));
            if (i > 10) { // the first frames make the last cells
                moved += between - before;
                painted += allocations - between;
            }
        }
    }
    std::sort(opened.begin(), opened.end());
    // 540 frames from nine runs: index 270 is the median and 534 the 99% mark. The first ten of a
    // run count here, but not among the allocations, hence 9 * 50 below.
    std::sort(frames.begin(), frames.end());
    std::printf("%-11s %d rows: open %5.1f ms; scroll by %3d: %4.2f ms a frame, 99%% below %4.2f ms, "
                "allocations %ld to move, %ld to paint\n",
                name, rows, opened[opened.size() / 2], step, frames[frames.size() / 2],
                frames[frames.size() * 99 / 100], moved / (9 * 50), painted / (9 * 50));
}

} // namespace

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    const int rows = argc > 1 ? std::atoi(argv[1]) : 100000;
    LQStyle::currentStyle();
    QStringList texts;
    for (int i = 0; i < rows; ++i)
        texts << QStringLiteral("松针电报");
    // Built once and shared by the runs, so filling it isn't part of opening a QListView.
    QStringListModel model(texts);
    for (const int step : {9, 72, 700}) {
        measure<LQTableView>("LQTableView", rows, step, [&](LQTableView& table) { fill(table, rows); });
        measure<QListView>("QListView", rows, step, [&](QListView& list) {
            // Makes the scroll bar count pixels instead of rows, so that a step is a distance.
            list.setVerticalScrollMode(QListView::ScrollPerPixel);
            list.setModel(&model);
        });
    }
}
