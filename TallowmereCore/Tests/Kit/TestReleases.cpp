/*
 * Packs a program as a signed release and publishes it with its feed on the test's server. The
 * constructor prepares a CMake build folder and a first key, both of which make() needs;
 * setProgram() and changeMaker() replace one of them for the releases that follow.
 */
#include "Kit/TestReleases.h"

#include <QDir>

#include "Kit/Command.h"
#include "Kit/TestFiles.h"

TestReleases::TestReleases(AccountServer& server, const QString& program) : server(server) {
    QDir().mkpath(folder.path(u"project"_s));
    setProgram(program);
    changeMaker();
}

void TestReleases::setProgram(const QString& program) {
    // The project has no language, so it needs no compiler and only lists what to install.
    TestFiles::write(folder.path(u"project/CMakeLists.txt"_s),
                     "cmake_minimum_required(VERSION 3.25)\nproject(Release NONE)\ninstall(PROGRAMS " +
                         program.toUtf8() +
                         " DESTINATION lib/vasterline RENAME Vasterline)\n"
                         "install(PROGRAMS " TEST_BIN_DIR "/SwapHelper DESTINATION lib/vasterline)\n");
    runTool(u"cmake"_s, {u"-S"_s, folder.path(u"project"_s), u"-B"_s, folder.path(u"build"_s)});
}

void TestReleases::changeMaker() {
    // Each key gets a new file, "key 1", then "key 2", and make() signs with the latest.
    key = folder.path(u"key %1"_s.arg(++keys));
    runTool(u"openssl"_s, {u"genpkey"_s, u"-algorithm"_s, u"ed25519"_s, u"-out"_s, key});
}

QString TestReleases::make(int build, const QString& identifier) {
    const Json release{
        {"identifier", toJSON(identifier)}, {"version", "1.0"}, {"build", std::to_string(build)}};
    TestFiles::write(folder.path(u"build/release.json"_s), jsonText(release));
    const QString url = server.url().toString() + u"/download/release"_s;
    const QByteArray feed = runTool(u"bash"_s, {QString::fromUtf8(TEST_SOURCE_DIR "/scripts/make-release"),
                                                key, url, folder.path(u"build"_s)});
    // The version here must match the one in release.json; build 7 gives Vasterline-1.0-7.tar.gz.
    const QString file = folder.path(u"build/Vasterline-1.0-%1.tar.gz"_s.arg(build));
    server.publish(u"download/release"_s, TestFiles::read(file));
    server.publish(u"download/latest.json"_s, feed);
    return file;
}

void TestReleases::unpack(const QString& release, const QString& folder) {
    QDir().mkpath(folder);
    runTool(u"tar"_s, {u"-xf"_s, release, u"-C"_s, folder});
}
