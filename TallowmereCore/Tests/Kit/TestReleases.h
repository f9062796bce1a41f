#pragma once

#include "Kit/AccountServer.h"
#include "Kit/TemporaryFolder.h"

// Makes signed releases of the application, with another program in its place, and publishes them.
class TestReleases {
public:
    TestReleases(AccountServer& server, const QString& program);

    // The release becomes the newest in the server's feed. Gives its file.
    QString make(int build, const QString& identifier = u"vasterline"_s);
    void setProgram(const QString& program);
    void changeMaker();  // from now on somebody else signs
    static void unpack(const QString& release, const QString& folder);

    const TemporaryFolder folder;  // with the build in "build"

private:
    AccountServer& server;
    QString key;
    int keys = 0;
};
