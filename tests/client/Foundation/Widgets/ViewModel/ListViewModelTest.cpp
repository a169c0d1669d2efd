/*
 * Checks the models behind lists with sections: heights and lookups, the making of a view for an
 * item, and the steps that fill a view with data. A lookup outside the list gives null or zero, so
 * callers may ask for any path and test the answer. Views are made from a class or a registered
 * name, and filled by a binder that finds its steps by identifier.
 */
#include "Widgets/ViewModel/LQDataBinder.h"
#include "Widgets/ViewModel/LQSectionListVM.h"

#include <QLabel>
#include <QPushButton>
#include <gmock/gmock.h>

TEST(ListViewModel, answersForPlacesThatExistAndForThoseThatDoNot) {
    LQSectionListVM list;
    EXPECT_EQ(list.contentHeight(), 0);

    // This reference is used after the next addSection(), so sections must keep their address
    // while the list grows.
    LQSectionVM& first = list.addSection();
    list.addSection();
    first.header = LQItemVM{.identifier = "title", .height = 36};
    first.footer = LQItemVM{.height = 6};
    first.addItem({.identifier = "a", .height = 36});
    first.addItem({.identifier = "b", .height = 36});

    // Header 36, two items of 36 and footer 6 make 114; the empty section adds nothing.
    EXPECT_EQ(list.contentHeight(), 114);
    EXPECT_EQ(list.numberOfSections(), 2);
    EXPECT_EQ(list.numberOfItemsInSection(0), 2);
    EXPECT_EQ(list.numberOfItemsInSection(5), 0);
    EXPECT_EQ(list.itemAtIndexPath({0, 1})->identifier, "b");
    EXPECT_EQ(list.headerInSection(0)->identifier, "title");
    // One past the last row, negative rows, an empty section, and sections beyond both ends.
    for (const LQIndexPath path : {LQIndexPath{0, 2}, {0, -1}, {0, -2}, {1, 0}, {2, 0}, {-1, 0}})
        EXPECT_EQ(list.itemAtIndexPath(path), nullptr) << path.section << ' ' << path.row;
    EXPECT_EQ(list.footerInSection(1), nullptr);
    EXPECT_EQ(list.sectionAtIndex(-1), nullptr);

    // An index that doesn't exist is ignored, so only the next call removes an item.
    first.removeItemAtIndex(7);
    first.removeItemAtIndex(0);
    EXPECT_EQ(list.itemAtIndexPath({0, 0})->identifier, "b");
    // The empty second section moves up to index 0.
    list.removeSectionAtIndex(0);
    EXPECT_EQ(list.numberOfItemsInSection(0), 0);
}

class SongHeader : public QLabel {
    Q_OBJECT
public:
    using QLabel::QLabel;
};

TEST(ListViewModel, makesTheViewsOfItsItemsByClassOrName) {
    const auto classOf = [](const LQItemVM& item) {
        // The caller owns the view that makeView() returns, and gets null when neither class nor
        // name leads to one.
        const std::unique_ptr<QWidget> view(item.makeView());
        return view ? std::string(view->metaObject()->className()) : "none";
    };
    EXPECT_EQ(classOf({.viewName = "LQInnerSectionHeaderView"}), "LQInnerSectionHeaderView");
    EXPECT_EQ(classOf({.viewName = "SongHeader"}), "none");
    // The name is unknown until its class is registered, so the check for "none" has to come
    // before this.
    lqRegisterViewClass<SongHeader>();
    EXPECT_EQ(classOf({.viewName = "SongHeader"}), "SongHeader");
    // With both given, the class wins over the name.
    EXPECT_EQ(classOf({.viewClass = lqViewClass<QPushButton>, .viewName = "SongHeader"}), "QPushButton");
    EXPECT_EQ(classOf({}), "none");
}

TEST(DataBinder, runsTheStepsOfAnIdentifierInTheirOrder) {
    LQDataBinder binder;
    binder.bind<QLabel>({"song", "album"},
                        [](QLabel& label, const QVariant& data) { label.setText(data.toString()); });
    // The second step for "album" builds on the text the first has set: "x" becomes "x!". In the
    // other order the result would be "x".
    binder.bind<QLabel>({"album"}, [](QLabel& label, const QVariant&) { label.setText(label.text() + "!"); });

    QLabel label;
    binder.apply("album", label, "x");
    EXPECT_EQ(label.text(), "x!");
    binder.apply("song", label, "y");
    EXPECT_EQ(label.text(), "y");
    binder.apply("unknown", label, "z");
    EXPECT_EQ(label.text(), "y");

    QPushButton other;
    binder.apply("song", other, "z"); // of another class: left alone
    EXPECT_EQ(other.text(), "");
}

#include "ListViewModelTest.moc"
