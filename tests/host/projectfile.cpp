/*
 * Tests the project file, a container of parts that are each kept under an identity. Parts are
 * written, read back, cut and altered in memory and on disk, and whatever can't be read or written
 * must be refused without harm to the file already there.
 */
#include "host/project/projectfile.h"

#include "platform/host.h"
#include "tests/fulldisk.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

namespace {

const QUuid Stranger("{11111111-2222-3333-4444-555555555555}");

ProjectFile sample() {
    ProjectFile project;
    project.setPart(Stranger, "kept as it is");
    // The length is given because the content begins with zero bytes, where a plain literal would
    // end.
    project.setPart(CLSID_EditorHost, QByteArray("\0\0\0\1x", 5));
    return project;
}

} // namespace

TEST(ProjectFile, KeepsEveryPart) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("show.talvo2");
    QString error;
    ASSERT_TRUE(sample().write(path, &error));
    auto project = ProjectFile::read(path, &error);
    ASSERT_TRUE(project);
    project->setPart(CLSID_EditorHost, "new");
    ASSERT_TRUE(project->write(path, &error));
    project = ProjectFile::read(path, &error);
    EXPECT_EQ(project->part(CLSID_EditorHost), "new");
    EXPECT_EQ(project->part(Stranger), "kept as it is");
    EXPECT_TRUE(project->part(QUuid::createUuid()).isNull());
}

TEST(ProjectFile, StaysReadable) {
    // Files of earlier versions must open: these bytes never change.
    ProjectFile project;
    project.setPart(CLSID_EditorHost, "123456789");
    // Eight bytes of signature and a version of four come first. Each part then has 16 bytes of
    // identity, its length, a checksum and its content, with numbers high byte first. CBF43926 is
    // the CRC-32 of "123456789".
    EXPECT_EQ(project.encode().toHex(' '), QByteArray::fromHex("54414C564F320D0A 00000001"
                                                               "BC8100EC7D8A47F7AF53CAE59446EB52"
                                                               "00000009 CBF43926 313233343536373839")
                                               .toHex(' '));
}

// Whatever is cut off or changed, the file is refused as a whole.
TEST(ProjectFile, RefusesDamage) {
    const QByteArray good = sample().encode();
    // The first part ends at 12 + 16 + 8 + 13 = 49: identity, length and checksum, then the 13
    // bytes of its text. A file cut at 12 or 49 is a whole one with fewer parts, so only these two
    // lengths are accepted.
    const qsizetype signature = 12, firstPart = signature + 16 + 8 + 13;
    for (qsizetype size = 0; size < good.size(); ++size)
        EXPECT_EQ(bool(ProjectFile::decode(good.first(size))), size == signature || size == firstPart)
            << size;
    for (qsizetype at = 0; at < good.size(); ++at) {
        const bool inId =
            (at >= signature && at < signature + 16) || (at >= firstPart && at < firstPart + 16);
        if (inId) continue; // another plug-in's part then
        QByteArray bad = good;
        bad[at] = char(bad[at] ^ 0x80);
        EXPECT_FALSE(ProjectFile::decode(bad)) << at;
    }
}

TEST(ProjectFile, FailedWriteLeavesTheOldFile) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("show.talvo2");
    QString error;
    EXPECT_FALSE(sample().write(folder.filePath("no/such/folder"), &error));
    EXPECT_FALSE(error.isEmpty());

    ASSERT_TRUE(sample().write(path, &error));
    ProjectFile larger = sample();
    // So small a content may reach the disk only when the file is flushed, and an error at that
    // point has to be reported too.
    larger.setPart(CLSID_EditorHost, QByteArray(2000, 'x')); // less than a file buffers
    {
        // The disk counts as full until the end of this block; the old file is read after that.
        const FullDisk full;
        EXPECT_FALSE(larger.write(path, &error));
        EXPECT_TRUE(error.endsWith("There is no room left on the disk")) << error.toStdString();
    }
    const auto kept = ProjectFile::read(path, &error);
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->encode(), sample().encode());
}

TEST(ProjectFile, AnythingMayBeGivenAsProject) {
    const QTemporaryDir folder;
    QString error;
    EXPECT_FALSE(ProjectFile::read(folder.filePath("show.talvo2"), &error));
    // This one never ends, so reading must give up without looking for an end.
    EXPECT_FALSE(ProjectFile::read("/dev/zero", &error));
    EXPECT_FALSE(ProjectFile::read(folder.path(), &error));
}
