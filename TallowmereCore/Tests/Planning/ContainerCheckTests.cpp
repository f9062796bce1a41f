/*
 * Writes small made-up camera files to a temporary folder and checks which defect, if any,
 * ContainerCheck::problem names for each. Most of the work is in a table of file name, content and
 * expected English text. The movie cases are put together from atoms, the MXF cases from a footer
 * key, filler and an index built here. A second test covers paths that cannot be read as files,
 * where the answer has to be no problem at all.
 */
#include "Planning/ContainerCheck.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "Kit/CameraFiles.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

using CameraFiles::atom;

QByteArray hex(const char* digits) {
    return QByteArray::fromHex(digits);
}

// The two keys agree in the first 13 of their 16 bytes, so a search that compared only a prefix
// would take one for the other.
const QByteArray indexPack = hex("060e2b34020501010d01020101110100");
const QByteArray footer = hex("060e2b34020501010d01020101040400");

// The index at the end of an MXF file, with the places of its partitions.
QByteArray index(const QList<quint64>& partitions, const QByteArray& length = hex("83000000")) {
    QByteArray pack = indexPack + length;
    // An entry takes 12 bytes: four fixed ones and the place as eight. The padding to 16 digits
    // gives the place its full width, so 4 becomes 0000000000000004.
    for (const quint64 place : partitions)
        pack += hex("00000001") + QByteArray::fromHex(QByteArray::number(place, 16).rightJustified(16, '0'));
    // The last four bytes hold the size of the whole index including themselves, so it can be
    // found by stepping back from the end of the file. With two partitions and the default length
    // that is 16 + 4 + 24 + 4 = 48, written as 00000030.
    return pack + QByteArray::fromHex(QByteArray::number(pack.size() + 4, 16).rightJustified(8, '0'));
}

TEST(ContainerCheck, FindsTheFirstDefect) {
    const QByteArray whole = CameraFiles::movie();
    const QByteArray atoms = atom("ftyp") + atom("moov");
    const QByteArray fragment = atom("styp") + atom("sidx", "x") + atom("moof", "x") + atom("mdat", "x");
    const QByteArray fragments = atoms + fragment + atom("emsg") + atom("free", "xx") + fragment;
    const QByteArray far(9 << 20, 'x');  // more than is searched for a footer
    struct Case {
        const char* what;
        const char* file;
        QByteArray content;
        const char* problem;
    };
    // A size of 0 runs to the end of the file, and a size of 1 puts the real one in the eight
    // bytes after the type: hex 14 is 20, for 4 + 4 + 8 bytes of header and "abcd". A size of 4 is
    // broken because the header alone needs 8. Foreign bytes are accepted behind a finished movie,
    // but not between two fragments. In the MXF cases "head" puts the footer at place 4, so an
    // index that says 5 misses it by one byte.
    const Case cases[] = {
        {"empty", "a.wav", "", "zero bytes"},
        {"whole", "a.MOV", whole, ""},
        {"no movie", "a.m4v", atom("ftyp") + atom("mdat", "x"), "moov atom missing"},
        {"too short for an atom", "a.mp4", "1234567", "moov atom missing"},
        {"stopped while recording", "a.mp4", atom("ftyp") + atom("mdat", far).left(500),
         "file ends inside an atom"},
        {"open end", "a.mov", atoms + hex("00000000") + "mdat" + "picture", ""},
        {"long size", "a.mov", atoms + hex("00000001") + "mdat" + hex("0000000000000014") + "abcd", ""},
        {"beyond counting", "a.mov", atoms + hex("00000001") + "mdat" + hex("ffffffffffffffff"),
         "file ends inside an atom"},
        {"no size", "a.mov", atom("ftyp") + hex("00000004") + "free" + whole, "broken atom structure"},
        {"a few bytes left", "a.mov", whole + "1234567", ""},
        {"the camera's own block behind it", "a.mp4", whole + "a block of text", ""},
        {"fragments", "a.mp4", fragments, ""},
        {"fragments, open end", "a.mp4", fragments + hex("00000000") + "mdat" + "picture", ""},
        {"fragments, long size", "a.mp4",
         fragments + hex("00000001") + "mdat" + hex("0000000000000014") + "abcd" + fragment, ""},
        {"fragments, padded", "a.mp4", fragments + QByteArray(1000, 0), ""},
        {"fragments, the camera's own block", "a.mp4", fragments + atom("mfra") + "a block of text", ""},
        {"fragments, noise", "a.mp4", fragments + "a block of text" + fragment, "broken atom structure"},
        {"fragments, hole", "a.mp4", fragments + QByteArray(1000, 0) + fragment, "broken atom structure"},
        {"stopped behind the movie", "a.mp4", atoms + atom("mdat", far).left(500),
         "file ends inside an atom"},
        {"no decoder, stopped", "a.braw", atom("wide") + atom("mdat", far).left(500),
         "file ends inside an atom"},
        {"no decoder, no movie", "a.CRM", atom("ftyp") + atom("mdat", "x"), "moov atom missing"},
        {"no decoder, whole", "a.braw", atom("wide") + atom("mdat", "x") + atom("moov"), ""},
        {"another container", "a.R3D", atom("RED2", "x"), ""},
        {"other files", "a.jpg", "x", ""},
        {"footer near the end", "a.MXF", CameraFiles::mxf(), ""},
        {"no footer", "a.mxf", "head", "MXF footer missing"},
        {"footer too far away", "a.mxf", footer + far, "MXF footer missing"},
        {"indexed", "a.mxf", "head" + footer + far + index({0, 4}), ""},
        {"indexed with a short length", "a.mxf", "head" + footer + far + index({0, 4}, hex("18")), ""},
        {"index to nowhere", "a.mxf", "head" + footer + far + index({0, 5}), "MXF footer missing"},
        {"index of another length", "a.mxf", "head" + footer + far + index({0, 4}).chopped(1) + "x",
         "MXF footer missing"},
    };
    const TemporaryFolder folder;
    for (const Case& test : cases) {
        // Several cases share a name such as a.mp4, so each write has to replace the content of
        // the case before.
        const QString path = folder.path(test.file);
        TestFiles::write(path, test.content);
        EXPECT_EQ(ContainerCheck::problem(path).value_or(LText()).en, test.problem) << test.what;
    }
}

TEST(ContainerCheck, SaysNothingOfWhatItCannotOpen) {
    const TemporaryFolder folder;
    // The test stops here if the pipe cannot be made, since the next line would then only repeat
    // the check of a missing file.
    ASSERT_EQ(mkfifo(qPrintable(folder.path("pipe.mov")), 0600), 0);  // a reader would wait for ever
    EXPECT_FALSE(ContainerCheck::problem(folder.path("pipe.mov")));
    EXPECT_FALSE(ContainerCheck::problem(folder.path("missing.mov")));
}

}  // namespace
