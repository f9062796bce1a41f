/*
 * Turns HTML into PDF and reads the result back with the command line tools pdftotext and pdfinfo,
 * which must be installed. render() joins the two steps for the tests of page breaks and of
 * outside access. The last test swaps the helper program for shell scripts to see how failures
 * come back. It changes settings that hold for the whole process and has to restore them at its
 * end.
 */
#include "Reports/ReportPDF.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <QFile>
#include <QRegularExpression>

#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Kit/TestReports.h"
#include "Reports/ReportHTML.h"
#include "Support/Program.h"

namespace {

// What another program reads in a document.
struct ReadPDF {
    QStringList pages;
    QString about;

    explicit ReadPDF(const QByteArray& pdf) {
        const TemporaryFolder folder;
        TestFiles::write(folder.path("report.pdf"), pdf);
        // The "-" sends the text to standard output, where a form feed closes each page. Splitting
        // there leaves an empty piece after the last page.
        pages =
            QString::fromUtf8(runTool("pdftotext", {"-layout", folder.path("report.pdf"), "-"})).split('\f');
        pages.removeLast();  // each page ends with one
        about = runTool("pdfinfo", {folder.path("report.pdf")});
    }
};

ReadPDF render(const QString& html) {
    const auto pdf = ReportPDF::renderFromAnyThread(html);
    // ASSERT macros need a function that returns void, so a missing PDF is thrown, which fails the
    // running test.
    if (!pdf) throw std::runtime_error("no PDF");
    return ReadPDF(*pdf);
}

}  // namespace

TEST(ReportPDF, KeepsEachClipOnOnePage) {
    const CardReport report = TestReports::card(300, true);
    const ReadPDF pdf = render(ReportHTML::card(report));
    EXPECT_GT(pdf.pages.size(), 20);
    EXPECT_TRUE(pdf.about.contains(QRegularExpression("Creator: +Vasterline\n")));
    EXPECT_TRUE(pdf.about.contains("(A4)"));
    EXPECT_FALSE(pdf.about.contains("Producer"));
    // The page number only moves forward, so clips must appear in the order of the report. Finding
    // the checksum on the page of the name shows that the row was not split.
    qsizetype page = 0;
    for (const CardReport::Clip& clip : report.clips) {
        // The name begins the row, the checksum ends it.
        while (page < pdf.pages.size() && !pdf.pages[page].contains(clip.meta.name)) ++page;
        ASSERT_LT(page, pdf.pages.size()) << qPrintable(clip.meta.name);
        EXPECT_TRUE(pdf.pages[page].contains(*clip.hash)) << qPrintable(clip.meta.name);
    }
    EXPECT_TRUE(pdf.pages.last().contains("Erstellt mit Vasterline am"));
}

TEST(ReportPDF, BreaksPagesWhereTheyEnd) {
    const auto page = [](const QString& content) {
        return "<!DOCTYPE html><html><body style='margin:0;width:794px'>" + content + "</body></html>";
    };
    // The third argument ends up as the class, not as inline style.
    const auto block = [](int height, const QString& text, const QString& style = {}) {
        return QString("<div class='%1' style='height:%2px'>%3</div>").arg(style).arg(height).arg(text);
    };
    // 794 px is the width of A4 at 96 dpi. The two heights pin the usable page at 1052 px: one
    // more opens a second page.
    EXPECT_EQ(render(page(block(1052, "a"))).pages.size(), 1);
    EXPECT_EQ(render(page(block(1053, "a"))).pages.size(), 2);
    // A heading never stands alone at the end of a page.
    const ReadPDF heading =
        render(page(block(960, "a") + "<h2 style='margin:0'>Heading</h2>" + block(90, "b")));
    // 960 and 90 px leave 2 of the 1052 for the heading. The last block therefore moves to the
    // next page and must take the heading along.
    ASSERT_EQ(heading.pages.size(), 2);
    EXPECT_TRUE(heading.pages[1].contains("Heading"));
    // What is taller than a page stays where it is.
    const ReadPDF tall = render(page(block(100, "a") + block(1500, "b", "avoid-break")));
    // Moved to a fresh page, the 1500 px block would make three pages. Left in place, 100 + 1500
    // px fit on two.
    ASSERT_EQ(tall.pages.size(), 2);
    EXPECT_TRUE(tall.pages[0].contains("b"));
}

// A page can reach nothing outside itself, whatever got into it.
TEST(ReportPDF, ReachesNothingOutsideThePage) {
    // The socket does not block, so accept() at the end returns at once when nobody has connected.
    // Port 0 lets the system choose a free one, which getsockname() then reports.
    const int server = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(server, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(server, 5), 0);
    ASSERT_EQ(getsockname(server, reinterpret_cast<sockaddr*>(&address), &size), 0);
    const TemporaryFolder folder;
    TestFiles::write(folder.path("secret.txt"), "secret");
    const QString web = QString("http://127.0.0.1:%1/").arg(ntohs(address.sin_port));
    const ReadPDF pdf = render(QString("<html><head><link rel='stylesheet' href='%1a.css'>"
                                       "<meta http-equiv='refresh' content='0;url=%1b'></head><body>Report"
                                       "<img src='%1c.png'><iframe src='%1d'></iframe>"
                                       "<iframe src='file://%2'></iframe><object data='file://%2'></object>"
                                       "<script>document.write('script')</script></body></html>")
                                   .arg(web, folder.path("secret.txt")));
    // Shows that the page was really rendered, without which the checks below would prove nothing.
    // The word "script" could appear as text only if the script had run.
    EXPECT_TRUE(pdf.pages.join(' ').contains("Report"));
    EXPECT_FALSE(pdf.pages.join(' ').contains("secret"));
    EXPECT_FALSE(pdf.pages.join(' ').contains("script"));
    EXPECT_EQ(accept(server, nullptr, nullptr), -1);
    close(server);
}

TEST(ReportPDF, GivesNothingWhenTheHelperFails) {
    const TemporaryFolder folder;
    // Both settings outlive this test. The checks use EXPECT throughout, because an ASSERT would
    // return before they are restored.
    Program::setHelperFolder(folder.path());
    AppPaths::setOverride(folder.path());
    const auto program = [&](const QByteArray& script) {
        TestFiles::write(folder.path("PageHelper"), "#!/bin/sh\n" + script);
        QFile::setPermissions(folder.path("PageHelper"),
                              QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    EXPECT_FALSE(ReportPDF::render("x", 5));  // missing
    program("echo no screen >&2; kill -SEGV $$");
    EXPECT_FALSE(ReportPDF::render("x", 5));
    // This script ends without an error, but its output is no PDF, so success of the program alone
    // is not enough.
    program("echo half");
    EXPECT_FALSE(ReportPDF::render("x", 5));
    program("sleep 60");
    const auto start = std::chrono::steady_clock::now();
    // The script sleeps for 60 s and reads none of the 3 million characters. Waiting for it to end
    // would miss the 10 s bound by far.
    EXPECT_FALSE(ReportPDF::render(QString(3'000'000, 'x'), 0.5));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
    Program::setHelperFolder(TEST_BIN_DIR);
    // Log lines may still be waiting to be written. The text looked for is what the crashing
    // script wrote to its error output.
    AppLog::flush();
    EXPECT_TRUE(TestFiles::read(AppLog::path()).contains("no screen"));
    AppPaths::setOverride(std::nullopt);
}
