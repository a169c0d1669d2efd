/*
 * Asks the shell to preview a series of addresses and checks which reach the system opener, and in
 * what order: one picture in the image folder and one on the web.
 */
#include "Library/Files/ImageFolder.h"
#include "PagesFixture.h"
#include "SystemOpener.h"

#include <QDir>
#include <QFile>

using testing::ElementsAre;

TEST_F(PagesFixture, previewsOnlyPictures) {
    const QString folder = ImageFolder::path();
    QDir().mkpath(folder);
    // Its path begins with the folder's own, so comparing bare prefixes would let b.jpg through.
    QDir().mkpath(folder + "2");
    for (const QString& name : {folder + "/a.jpg", folder + "2/b.jpg"}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
    }
    // Lies in the folder by name, but leads out of it.
    QFile::link("/etc/passwd", folder + "/link.jpg");
    SystemOpener system;
    for (const QString& url :
         {QString("file:///etc/passwd"), QString("ssh://host"), QString("imgfile:///etc/passwd"),
          "imgfile://" + folder + "2/b.jpg", "imgfile://" + folder + "/..%2Fimg2/b.jpg",
          "imgfile://" + folder + "/link.jpg", "imgfile://" + folder + "/a.jpg",
          QString("https://img.pelora.example/1.jpg")})
        LQShell::sharedInstance().exec("lqcommand://preview/image", {{"url", url}});
    EXPECT_THAT(system.opened,
                ElementsAre("file://" + folder + "/a.jpg", "https://img.pelora.example/1.jpg"));
}
