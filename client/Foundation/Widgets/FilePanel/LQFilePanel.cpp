/*
 * Shows a window with a list of files and returns the paths that the user settled on. choose()
 * hands the panel's settings to a FilePanelView, shows it and then reads chosen(). Inside the
 * view, enter() changes the folder, open() decides between entering a folder and taking a file,
 * and confirm() answers the button and Return. Choices end in finish(), which stores the paths and
 * closes the window. Closing it in another way leaves the list of paths empty.
 */
#include "LQFilePanel.h"

#include "Widgets/Base/LQView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Button/LQStyledButtons.h"
#include "Widgets/Form/LQInput.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Label/LQStyledLabels.h"
#include "Widgets/Scroll/LQScroller.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Window/LQWindow.h"

#include <QAbstractFileIconProvider>
#include <QFileSystemModel>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QStyledItemDelegate>
#include <QTreeView>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize panelSize{640, 520};
constexpr int rowHeight = 30;

// In the order of QFileSystemModel's own columns, since these numbers go straight to hideColumn(),
// sort() and the header.
enum Column { Name, Size, Type, Date };

// Asked from the thread that reads the folders.
class Icons : public QAbstractFileIconProvider {
public:
    // Only copies an icon made beforehand, so that the reading thread neither loads pictures nor
    // asks for the style.
    QIcon icon(const QFileInfo& file) const override { return file.isDir() ? folder_ : file_; }

private:
    // Two tints of one picture: CB1 for a plain row and CW0 for a selected one, the same colour
    // that the list gives to selected text.
    static QIcon named(const QString& name) {
        const QImage image = LQImageUtils::imageNamed(name, 16);
        const auto style = LQStyle::currentStyle();
        QIcon icon;
        for (const auto& [mode, color] :
             {std::pair(QIcon::Normal, style->CB1), std::pair(QIcon::Selected, style->CW0)})
            icon.addPixmap(QPixmap::fromImage(LQImageUtils::imageWithTintColor(image, color)), mode);
        return icon;
    }
    const QIcon folder_ = named(u"common-folder"_s), file_ = named(u"song-note"_s);
};

class Rows : public QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    // The extra 16 set the size column apart, as its width follows its contents. The name column
    // is stretched and takes what is left.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return {QStyledItemDelegate::sizeHint(option, index).width() + 16, rowHeight};
    }
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        option->state &= ~(QStyle::State_HasFocus | QStyle::State_MouseOver); // the selection says it
    }
};

class List : public QTreeView {
    void keyPressEvent(QKeyEvent* event) override {
        // The first arrow chooses the first row; Qt would pass it over, being there already.
        const bool isFirst = event->key() == Qt::Key_Down && !selectionModel()->hasSelection();
        // An empty folder has no first row; the key then goes to Qt.
        if (const QModelIndex first = model()->index(0, 0, rootIndex()); isFirst && first.isValid())
            setCurrentIndex(first);
        else
            QTreeView::keyPressEvent(event);
    }
};

class FilePanelView : public LQPrimaryBackgroundView {
public:
    // choosesFolder_ is declared first and so is set before makeList() reads it. enter() comes
    // last because it needs the model in the list as well as path_ and confirm_.
    explicit FilePanelView(const LQFilePanel& panel)
        : choosesFolder_(panel.types.isEmpty()), path_(new LQInput), list_(new List),
          confirm_(new LQPrimaryButton(panel.title)) {
        const auto style = LQStyle::currentStyle();
        auto* const title = new LQPrimaryLabel(panel.title);
        title->setFont(style->FB16);
        title->setAlignment(Qt::AlignCenter);
        auto* const up = new LQToolbarButton(u"nav_go_back"_s);
        up->setToolTip(u"上一级文件夹"_s);
        up->setAccessibleName(up->toolTip());
        up->setFixedSize(24, 24);
        // From "/home/me/Music" this leads to "/home/me"; at "/" the parent is "/" again and the
        // list stays there.
        connect(up, &LQButton::clicked, this, [this] { enter(QFileInfo(files_.rootPath()).path()); });
        path_->setFixedHeight(32);
        path_->setPlaceholder(u"位置"_s);
        makeList(panel);
        auto* const cancel = new LQSecondaryButton(u"取消"_s);
        connect(cancel, &LQButton::clicked, this, [this] { window()->close(); });
        connect(confirm_, &LQButton::clicked, this, &FilePanelView::confirm);

        auto* const place = new QHBoxLayout;
        place->setSpacing(12);
        place->addWidget(up);
        place->addWidget(path_);
        auto* const buttons = new QHBoxLayout;
        buttons->setSpacing(16);
        buttons->addStretch();
        for (LQButton* const button : {static_cast<LQButton*>(cancel), static_cast<LQButton*>(confirm_)}) {
            button->setFixedSize(112, 36);
            buttons->addWidget(button);
        }
        auto* const layout = new QVBoxLayout(this);
        layout->setContentsMargins(24, 24, 24, 24);
        layout->setSpacing(16);
        layout->addWidget(title);
        layout->addLayout(place);
        layout->addWidget(list_);
        layout->addLayout(buttons);
        resize(panelSize);
        enter(panel.folder);
    }

    const QStringList& chosen() const { return chosen_; }
    void begin() { list_->setFocus(); }

    void viewDidChangeStyle() override {
        LQPrimaryBackgroundView::viewDidChangeStyle();
        const auto style = LQStyle::currentStyle();
        QPalette colors = list_->palette();
        colors.setColor(QPalette::Base, style->CC1);
        colors.setColor(QPalette::Text, style->CB0);
        colors.setColor(QPalette::Highlight, style->CA0);
        colors.setColor(QPalette::HighlightedText, style->CW0);
        list_->setPalette(colors);
    }

protected:
    // Return comes up here from children that leave it alone. The keyboard lies in the line edit
    // within path_, not in path_ itself, hence the question about ancestors. A typed path is
    // opened; anywhere else Return does what the button does.
    void keyPressEvent(QKeyEvent* event) override {
        const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (!isReturn)
            LQPrimaryBackgroundView::keyPressEvent(event);
        else if (path_->isAncestorOf(window()->focusWidget()))
            open(path_->text());
        else
            confirm();
    }

private:
    // setModel() has to come before the columns are hidden or sized and before selectionModel() is
    // connected: the columns and that selection model exist only from then on.
    void makeList(const LQFilePanel& panel) {
        files_.setIconProvider(&icons_);
        // AllDirs keeps folders in the list whatever the name filters say, so one can still walk
        // through them. Without Files a folder panel lists folders alone.
        files_.setFilter(QDir::AllDirs | QDir::NoDotAndDotDot |
                         (choosesFolder_ ? QDir::Filter() : QDir::Files));
        // Files that don't match are left out instead of being shown disabled.
        files_.setNameFilterDisables(false);
        QStringList filters;
        for (const QString& type : panel.types)
            filters << "*."_L1 + type;
        files_.setNameFilters(filters);

        list_->setModel(&files_);
        list_->setItemDelegate(new Rows(list_));
        list_->setFrameShape(QFrame::NoFrame);
        list_->setRootIsDecorated(false);
        // Folders don't unfold in place; a double click goes to open(), which makes the folder the
        // new root.
        list_->setItemsExpandable(false);
        list_->setUniformRowHeights(true);
        list_->setSelectionMode(panel.isMultiple ? QTreeView::ExtendedSelection : QTreeView::SingleSelection);
        list_->setVerticalScrollMode(QTreeView::ScrollPerPixel);
        list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        list_->hideColumn(Type);
        list_->hideColumn(Date);
        QHeaderView& header = *list_->header();
        header.hide();
        // Otherwise the last column would be stretched too and compete with the name for the free
        // width.
        header.setStretchLastSection(false);
        header.setSectionResizeMode(QHeaderView::ResizeToContents);
        header.setSectionResizeMode(Name, QHeaderView::Stretch);
        new LQScroller(list_);
        files_.sort(Name);

        list_->setFont(LQStyle::currentStyle()->F12);
        connect(list_, &QTreeView::doubleClicked, this,
                [this](const QModelIndex& row) { open(files_.filePath(row)); });
        connect(list_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
                [this] { updateButton(); });
    }

    // selectedRows() gives one index for each row, so a path doesn't turn up once for the name and
    // again for the size.
    QStringList selection() const {
        QStringList paths;
        for (const QModelIndex& row : list_->selectionModel()->selectedRows())
            paths << files_.filePath(row);
        return paths;
    }

    // A folder panel can be confirmed with nothing selected, since the folder on show is then the
    // answer.
    void updateButton() { confirm_->setEnabled(choosesFolder_ || !selection().isEmpty()); }

    // A missing folder is replaced by the nearest one above it that exists: without
    // "/home/me/Music" the list begins in "/home/me". The length check ends the walk at "/".
    void enter(QString folder) {
        while (!QFileInfo(folder).isDir() && folder.size() > 1) // not everyone has a folder for music
            folder = QFileInfo(folder).path();
        // A new root doesn't clear the selection by itself; rows of the old folder would still be
        // returned by selection().
        list_->clearSelection();
        list_->setRootIndex(files_.setRootPath(folder));
        path_->setText(folder);
        updateButton();
    }

    // Serves double clicks, typed paths and a single confirmed row. A path that doesn't exist, or
    // a file where a folder is wanted, changes nothing and the window stays open.
    void open(const QString& path) {
        const QFileInfo file(path);
        if (file.isDir())
            enter(file.absoluteFilePath());
        else if (file.exists() && !choosesFolder_)
            finish({file.absoluteFilePath()});
    }

    // Return gets here even while the button is disabled, so the selection may be empty. One row
    // goes through open(), which enters a folder instead of returning it. Among several rows
    // folders are dropped: two songs and a folder give two paths, and folders alone do nothing.
    void confirm() {
        QStringList paths = selection();
        // The first selected folder counts, or the one on show if none is selected.
        if (choosesFolder_)
            return finish({paths.value(0, files_.rootPath())});
        if (paths.size() == 1)
            return open(paths[0]);
        paths.removeIf([](const QString& path) { return QFileInfo(path).isDir(); });
        if (!paths.isEmpty())
            finish(paths);
    }

    // The paths are stored before closing, because choose() reads them once the window is done.
    void finish(const QStringList& paths) {
        chosen_ = paths;
        window()->close();
    }

    const bool choosesFolder_;
    // Declared before files_ and so destroyed after it: the model keeps a bare pointer to the
    // provider.
    Icons icons_;
    QFileSystemModel files_;
    LQInput* const path_;
    QTreeView* const list_;
    LQPrimaryButton* const confirm_;
    QStringList chosen_;
};

} // namespace

// Reads the result as soon as show() returns, and so counts on show() waiting until a modal window
// is closed. The paths are copied into the return value before the window is destroyed.
QStringList LQFilePanel::choose() const {
    LQWindow window(LQWindow::Modal);
    window.setWindowTitle(title);
    auto* const view = new FilePanelView(*this);
    window.setContentView(view);
    view->begin();
    window.show();
    return view->chosen();
}
