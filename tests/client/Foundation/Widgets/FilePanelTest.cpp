/*
 * Drives the file panel as a listener would, with buttons, a typed path and keys, over a temporary
 * folder of empty files. As the panel blocks until it closes, choose() lets a timer act from
 * inside the panel's own event loop and then returns the chosen paths without the folder's part. A
 * cancelled panel gives an empty list, while choosing the folder itself gives a list with one
 * empty string.
 */
#include "Widgets/FilePanel/LQFilePanel.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTreeView>
#include <gtest/gtest.h>

namespace {

// Does this in the panel when its list has come, and tells what was chosen, without the folder's path.
QStringList choose(const LQFilePanel& panel,
                   const std::function<void(QWidget& panel, QTreeView& list)>& act) {
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        QWidget* const window = QApplication::activeWindow();
        auto* const list = window ? window->findChild<QTreeView*>() : nullptr;
        // The list fills some time after the window opens. A folder without any row would never
        // get past this, so each test needs at least one on show.
        if (!list || list->model()->rowCount(list->rootIndex()) == 0)
            return;
        // Stopped before acting, because an action may run the event loop itself and the timer
        // would then start it a second time.
        timer.stop();
        act(*window, *list);
    });
    timer.start(10);
    QStringList names;
    for (const QString& path : panel.choose())
        names << path.mid(panel.folder.size());
    return names;
}

void press(QWidget& panel, const QString& title) {
    // A button that shows only a picture is found by its accessible name. The first match is
    // clicked, and no match fails the test.
    for (auto* const button : panel.findChildren<QAbstractButton*>())
        if (button->text() == title || button->accessibleName() == title)
            return button->click();
    ADD_FAILURE() << title.toStdString();
}

} // namespace

TEST(FilePanel, GivesWhatTheListenerChose) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("old/deep"));
    for (const char* name : {"a.mp3", "b.mp3", "c.txt", "old/d.mp3"})
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QFile::WriteOnly));
    // Only names ending in mp3 are listed beside folders, so c.txt is missing from the three rows.
    LQFilePanel songs{"Import", folder.path(), {"mp3"}, true};
    EXPECT_EQ(choose(songs,
                     [](QWidget& panel, QTreeView& list) {
                         EXPECT_EQ(list.model()->rowCount(list.rootIndex()), 3) << "old, a and b";
                         // This selects the folder too, yet only the two files come back.
                         list.selectAll();
                         press(panel, "Import");
                     }),
              QStringList({"/a.mp3", "/b.mp3"}));
    EXPECT_EQ(choose(songs, [](QWidget& panel, auto&) { press(panel, "取消"); }), QStringList());
    EXPECT_EQ(choose(songs,
                     [&](QWidget& panel, auto&) { // a path that is typed, or pasted
                         // The typed file lies below the folder on show and is taken without going
                         // there first.
                         auto* const place = panel.findChild<QLineEdit*>();
                         place->setFocus();
                         place->setText(folder.filePath("old/d.mp3"));
                         QTest::keyClick(place, Qt::Key_Return);
                     }),
              QStringList("/old/d.mp3"));
    EXPECT_EQ(choose(songs,
                     [](auto&, QTreeView& list) { // by keys alone
                         // Folders come before files, so the first step down is on "old" and
                         // Return opens it.
                         QTest::keyClick(&list, Qt::Key_Down);
                         QTest::keyClick(&list, Qt::Key_Return);
                         // The new folder's rows come later. It has two, "deep" and d.mp3, where
                         // the first one had three.
                         EXPECT_TRUE(
                             QTest::qWaitFor([&] { return list.model()->rowCount(list.rootIndex()) == 2; }));
                         // The first step is on "deep", the second on d.mp3.
                         QTest::keyClick(&list, Qt::Key_Down);
                         QTest::keyClick(&list, Qt::Key_Down);
                         QTest::keyClick(&list, Qt::Key_Return);
                     }),
              QStringList("/old/d.mp3"));

    // Without endings the panel chooses folders, and files are not listed: only "old" is left.
    const LQFilePanel anyFolder{"Import", folder.path()};
    const auto chooseIt = [](QWidget& panel, auto&) { press(panel, "Import"); };
    EXPECT_EQ(choose(anyFolder, chooseIt), QStringList("")) << "the one on show";
    EXPECT_EQ(choose(anyFolder,
                     [&](QWidget& panel, QTreeView& list) {
                         EXPECT_EQ(list.model()->rowCount(list.rootIndex()), 1);
                         // A folder that is current in the list is chosen instead of the one on
                         // show.
                         list.setCurrentIndex(list.model()->index(0, 0, list.rootIndex()));
                         press(panel, "Import");
                     }),
              QStringList("/old"));
    // Neither "not" nor "there" exists, so the panel climbs two levels to the temporary folder.
    choose({"Import", folder.filePath("not/there")}, [&](QWidget& panel, auto&) {
        EXPECT_EQ(panel.findChild<QLineEdit*>()->text(), folder.path()) << "the nearest that exists";
        press(panel, "取消");
    });
}
