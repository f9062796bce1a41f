/*
 * Saves into a folder that does not exist and expects the failure callback to name that folder.
 * Emitting the dialog's signal by hand stands in for a user's choice.
 */
#include "Components/SaveDialog.h"

#include <gtest/gtest.h>

#include <QFileDialog>

#include "Design/Fmt.h"
#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"

TEST(SaveDialog, SaysPlainlyWhyNothingWasSaved) {
    QWidget window;
    QString reason;
    // This object is a temporary that is gone after open, so its callbacks have to outlive it.
    SaveDialog{.title = {},
               .name = u"Clips.tsv"_s,
               .filter = {},
               .content = [] { return QByteArray("clips"); },
               .failed = [&](const QString& text) { reason = text; }}
        .open(&window);
    auto* dialog = window.findChild<QFileDialog*>();
    ASSERT_TRUE(dialog);
    const QString folder = TestFolder::path() + u"/gone"_s;
    emit dialog->fileSelected(folder + u"/Clips.tsv"_s);
    EXPECT_TRUE(happens([&] { return !reason.isEmpty(); }, std::chrono::seconds(20)));
    // No language is set here, so ui chooses the expected text too.
    EXPECT_EQ(reason, ui(u"Den Ordner „%1“ gibt es nicht."_s, u"The folder “%1” does not exist."_s, folder));
}
