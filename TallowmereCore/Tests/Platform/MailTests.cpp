/*
 * Puts a shell script named xdg-email at the front of PATH, so that Desktop::compose runs it in
 * place of a real mail program. The script is written anew for each outcome: one that records its
 * arguments, one that exits with an error and one that keeps running. The checks then read the
 * recorded arguments and the value that compose returned.
 */
#include <gtest/gtest.h>

#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/Desktop.h"

// With a script in place of the mail program.
TEST(Desktop, OpensAMailWithItsAttachment) {
    const TemporaryFolder folder;
    const QString mailer = folder.path("xdg-email"), got = folder.path("arguments");
    const auto install = [&](const QByteArray& script) {
        TestFiles::write(mailer, "#!/bin/sh\n" + script);
        QFile(mailer).setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    const QString report = folder.path("Ada's film, day 1.pdf");
    TestFiles::write(report, "report");
    const Desktop::Mail mail{{"-a@set.example"}, "Day 1", "Hi,\n\nreport", report};

    install("printf '%s|' \"$@\" >" + QFile::encodeName(got));
    EXPECT_TRUE(Desktop::compose(mail));
    const QStringList arguments = QString::fromUtf8(TestFiles::read(got)).split('|');
    // An option that is missing has index -1, so this would return the very first argument.
    const auto after = [&](const QString& option) { return arguments.value(arguments.indexOf(option) + 1); };
    EXPECT_EQ(after("--to"), "-a@set.example");
    EXPECT_EQ(after("--body"), "Hi,\n\nreport");
    // The attachment goes out under a plainer name: the apostrophe becomes an underscore, and so
    // does each space, together with a comma before it.
    EXPECT_TRUE(after("--attach").endsWith("/Ada_s_film_day_1.pdf"));
    EXPECT_EQ(TestFiles::read(after("--attach")), "report");
    install("exit 3");
    EXPECT_FALSE(Desktop::compose(mail));
    install("sleep 7");  // it lives as long as the mail program
    EXPECT_TRUE(Desktop::compose(mail));
    qputenv("PATH", path);
}
