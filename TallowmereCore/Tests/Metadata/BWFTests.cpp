#include "Metadata/BWF.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QFile>
#include <QtEndian>
#include <cmath>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"

namespace {

template <class Number>
QByteArray bytes(Number number) {
    QByteArray result(sizeof number, Qt::Uninitialized);
    qToLittleEndian(number, result.data());
    return result;
}

QByteArray chunk(const char* name, const QByteArray& body, std::optional<quint32> size = std::nullopt) {
    return name + bytes(size.value_or(quint32(body.size()))) + body + QByteArray(body.size() % 2, 0);
}

QByteArray format(quint16 channels, quint32 sampleRate, quint16 bits) {
    return chunk("fmt ",
                 bytes<quint16>(1) + bytes(channels) + bytes(sampleRate) + QByteArray(6, 0) + bytes(bits));
}

QByteArray description(quint64 timeReference, qsizetype size = 602) {
    const QByteArray body = QByteArray("sSPEED=025.000-ND\r\n").leftJustified(256, 0) +
                            QByteArray("Sound Devices\0rest", 18).leftJustified(64, 0) + "2024-05-17" +
                            "14:03:22" + bytes(timeReference) + QByteArray(256, 0);
    return chunk("bext", body.left(size));
}

class BWFFile : public testing::Test {
protected:
    std::optional<BWFInfo> read(const QByteArray& chunks, const char* container = "RIFF") {
        TestFiles::write(path, container + bytes<quint32>(0) + "WAVE" + chunks);
        return BWF::read(path);
    }

    const TemporaryFolder folder;
    const QString path = folder.path("sound.wav");
};

TEST_F(BWFFile, ReadsWhatARecorderWrites) {
    const char* const ixml = R"(<?xml version="1.0"?><BWFXML><SCENE>12A</SCENE><TAKE>3</TAKE><TAPE></TAPE>
        <SPEED><MASTER_SPEED>24/1</MASTER_SPEED><TIMECODE_RATE>24000/1001</TIMECODE_RATE>
        <TIMECODE_FLAG>NDF</TIMECODE_FLAG></SPEED>
        <TRACK_LIST><TRACK><NAME>Boom</NAME></TRACK><TRACK><NAME/></TRACK><TRACK/>
        <TRACK><NAME> Lav 1 </NAME></TRACK></TRACK_LIST></BWFXML>)";
    // An odd chunk has a pad byte, and what follows the sound counts too.
    const auto info =
        read(chunk("junk", QByteArray(13, 'x')) + format(2, 48000, 24) + chunk("data", QByteArray(288, 1)) +
             description(1728000000) + chunk("iXML", QByteArray(ixml) + QByteArray(5, 0) + "<"));
    ASSERT_TRUE(info);
    BWFInfo expected;
    expected.channels = 2;
    expected.sampleRate = 48000;
    expected.bitsPerSample = 24;
    expected.dataBytes = 288;
    expected.description = "sSPEED=025.000-ND";
    expected.originator = "Sound Devices";
    expected.originationDate = "2024-05-17";
    expected.originationTime = "14:03:22";
    expected.timeReference = 1728000000;
    expected.ixmlSpeed = "24000/1001";
    expected.ixmlTimecodeFlag = "NDF";
    expected.ixmlTrackNames = {"Boom", "Lav 1"};
    expected.ixmlScene = "12A";
    expected.ixmlTake = "3";
    expected.ixmlTape = "";
    EXPECT_EQ(*info, expected);
    EXPECT_EQ(info->durationSeconds(), 0.001);
    EXPECT_EQ(info->startTimecode(25)->description(), "10:00:00:00");
}

TEST_F(BWFFile, ReadsFilesOfOtherPrograms) {
    TestClips::make(
        path, "-f lavfi -i sine=r=48000:d=2",
        "-ac 2 -c:a pcm_s24le -write_bext 1 -rf64 always -metadata time_reference=172800000 -metadata originator=Kiste");
    const auto info = BWF::read(path);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->durationSeconds(), 2);
    EXPECT_EQ(info->startTimecode(25)->description(), "01:00:00:00");
    EXPECT_EQ(info->originator, "Kiste");
}

TEST_F(BWFFile, ReadsLongSound) {
    const QByteArray sizes =
        chunk("ds64", bytes<quint64>(0) + bytes<quint64>(6'000'000'000) + bytes<quint64>(0));
    const QByteArray sound = chunk("data", {}, 0xFFFFFFFF);
    EXPECT_EQ(read(sizes + sound, "RF64")->dataBytes, 6'000'000'000);
    EXPECT_EQ(read(sound + sizes, "BW64")->dataBytes, 0xFFFFFFFF);  // too late

    // What follows 6 GB of sound is found: the file is sparse.
    const QByteArray start = QByteArray("RF64....WAVE") + sizes + sound;
    TestFiles::write(path, start);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    ASSERT_TRUE(file.seek(start.size() + 6'000'000'000));
    file.write(format(1, 96000, 32));
    file.close();
    EXPECT_EQ(BWF::read(path)->sampleRate, 96000);
}

TEST_F(BWFFile, RefusesOtherFiles) {
    EXPECT_TRUE(read({}));
    EXPECT_FALSE(read(format(2, 48000, 24), "RIFX"));
    for (const char* content : {"", "RIFF....WAV", "RIFF....AVI fmt "}) {
        TestFiles::write(path, content);
        EXPECT_FALSE(BWF::read(path)) << content;
    }
    EXPECT_FALSE(BWF::read(folder.path("missing.wav")));
    EXPECT_FALSE(BWF::read(folder.path()));
    ASSERT_EQ(mkfifo(qPrintable(folder.path("pipe.wav")), 0600), 0);
    EXPECT_FALSE(BWF::read(folder.path("pipe.wav")));
}

TEST_F(BWFFile, DamageLeavesTheRest) {
    EXPECT_EQ(read(description(1, 345))->originator, std::nullopt);
    EXPECT_EQ(read(description(1, 346))->timeReference, 1);
    EXPECT_EQ(read(chunk("iXML", "<BWFXML><SCENE>1</BWFXML>") + format(2, 48000, 24))->channels, 2);
    EXPECT_EQ(read(format(2, 48000, 24).left(20))->channels, std::nullopt);
    // A size of nearly 2^64 must not lead back into the file.
    const QByteArray endless = chunk("ds64", bytes<quint64>(0) + bytes(~quint64(7)) + bytes<quint64>(0));
    EXPECT_EQ(read(endless + chunk("data", {}, 0xFFFFFFFF) + format(2, 48000, 24))->channels, std::nullopt);

    QByteArray many;
    for (int i = 0; i < 199; ++i) many += chunk("junk", {});
    EXPECT_EQ(read(many + format(1, 48000, 16))->channels, 1);
    EXPECT_EQ(read(many + chunk("junk", {}) + format(1, 48000, 16))->channels, std::nullopt);
}

TEST(BWFInfo, CountsOnlyWhatIsThere) {
    BWFInfo info{.channels = 2, .sampleRate = 48000, .bitsPerSample = 4, .dataBytes = 100};
    EXPECT_EQ(info.durationSeconds(), std::nullopt);
    EXPECT_EQ(info.startTimecode(25), std::nullopt);
    info.timeReference = quint64(48000) * 90000;  // 25 hours
    EXPECT_EQ(info.startTimecode(25)->description(), "01:00:00:00");
    for (const double fps : {0.0, 0.4, -25.0, double(NAN), double(INFINITY)})
        EXPECT_EQ(info.startTimecode(fps), std::nullopt) << fps;
    info.timeReference = ~quint64(0);
    info.sampleRate = 1;
    EXPECT_EQ(info.startTimecode(25), std::nullopt);
}

// Most frames begin between two samples there, and recorders write the one before or the nearest.
TEST(BWFInfo, BeginsAtTheFrameThatWasMeant) {
    struct Case {
        double fps;  // as recorders write it
        int whole, slowed;
        bool dropFrame;
    };
    const Case cases[] = {{23.98, 24, 1001, false},
                          {23.976, 24, 1001, false},
                          {24, 24, 1000, false},
                          {25, 25, 1000, false},
                          {29.97, 30, 1001, false},
                          {29.97, 30, 1001, true},
                          {30000 / 1001.0, 30, 1001, true},
                          {30, 30, 1000, true},
                          {59.94, 60, 1001, true}};
    for (const Case& test : cases)
        for (const qint64 sampleRate : {44'100, 47'952, 48'000, 48'048, 88'200, 96'000, 192'000})
            for (const char* text :
                 {"00:00:00:01", "01:00:00:00", "09:59:59:23", "10:00:00:00", "23:58:59:07"}) {
                Timecode start = *Timecode::parse(text);
                start.dropFrame = test.dropFrame;
                const double sample =
                    double(start.frames(test.whole) * test.slowed * sampleRate) / (test.whole * 1000);
                BWFInfo info{.sampleRate = sampleRate};
                info.ixmlTimecodeFlag = test.dropFrame ? "DF" : "NDF";
                for (const double written : {std::floor(sample), std::round(sample)}) {
                    info.timeReference = quint64(written);
                    EXPECT_EQ(info.startTimecode(test.fps)->description(), start.description())
                        << test.fps << " at " << sampleRate;
                }
                info.timeReference = quint64(std::ceil(sample)) - 1;
                if (std::ceil(sample) == sample)
                    EXPECT_NE(info.startTimecode(test.fps), start) << "one sample before";
            }
}

}  // namespace
