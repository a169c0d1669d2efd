#include "MergeIncrement.h"

#include "Base/Utils/CopyFile.h"
#include "WebCache/Files/QZVFile.h"

#include <QDir>

#include <filesystem>

namespace fs = std::filesystem;

namespace {

fs::path pathOf(const QString& path) {
    return QFile::encodeName(path).toStdString();
}

void takeTree(const fs::path& from, const fs::path& to) {
    fs::create_directories(to);
    for (const auto& entry : fs::recursive_directory_iterator(from)) {
        const fs::path place = to / entry.path().lexically_relative(from);
        const bool isFolder = entry.is_directory();
        if (!isFolder || !fs::is_directory(place))
            fs::remove_all(place); // also a link: what it leads to stays as it is
        if (isFolder) {
            fs::create_directory(place);
            continue;
        }
        std::error_code error;
        fs::create_hard_link(entry.path(), place, error);
        if (error)
            error = copyFile(entry.path(), place);
        if (error)
            throw fs::filesystem_error("copy", entry.path(), place, error);
    }
}

} // namespace

void mergeIncrement(const QString& installed, const QString& increment, const PlinthAppInfo& info,
                    const QString& target) {
    takeTree(pathOf(installed), pathOf(target));
    // Nobody signed the names of what goes: the list that vouches for the rest stays.
    const QString folder = QDir::cleanPath(target), list = QZVPackageFile::resourceList(folder);
    for (const QString& path : info.removedRes) {
        const QString place = QDir::cleanPath(folder + u'/' + path);
        if (isSafeRelativePath(path) && place != folder && place != list)
            fs::remove_all(pathOf(place));
    }
    takeTree(pathOf(increment), pathOf(target));
}
