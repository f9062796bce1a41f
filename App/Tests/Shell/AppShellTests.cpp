/*
 * Drives the real windows on top of a real model and reads the result back from the widgets that
 * Qt knows of. A test changes the model or asks the shell for something, lets events run through
 * happens() or settle(), and then looks for texts, positions or sizes. Since the search covers the
 * whole application and not one shell, a shell that should not count has to be gone before the
 * widgets are read. The texts are searched in English until a test changes the language.
 */
#include "Shell/AppShell.h"

#include <gtest/gtest.h>

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QScrollBar>
#include <QTableView>

#include "Design/Fmt.h"
#include "Introduction/LiveOnboarding.h"
#include "Introduction/OnboardingCard.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Platform/Preferences.h"
#include "Shell/Pages.h"
#include "Shell/SettingsTabs.h"

namespace {

// The whole text of a label has to match, and texts of buttons or fields don't count. A label on a
// hidden page is not visible to Qt, so it is not found either.
bool isShown(const QString& text) {
    for (const QWidget* widget : QApplication::allWidgets())
        if (const auto* label = qobject_cast<const QLabel*>(widget);
            label && label->isVisible() && label->text() == text)
            return true;
    return false;
}

// It throws instead of returning null because the callers cast the result and use it at once.
QWidget* window(const QString& name) {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == name) return window;
    throw std::runtime_error("no such window");
}

// Deferred deletions are sent by hand, since processEvents() alone does not carry them out when no
// event loop is running. Without that, replaced widgets would stay in allWidgets() with their old
// texts. Several turns are needed because handling one event can post the next.
void settle() {
    for (int turn = 0; turn < 20; ++turn) {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
    }
}

// Goes through the pages and the tabs so that those that are built or redrawn on being opened get
// their turn. It can be called again for the same shell.
void openAll(AppShell& shell, AppModel& model) {
    shell.showWindow();
    for (const Page& page : pages(model)) {
        static_cast<MainWindow*>(window(u"main"_s))->select(page.item);
        settle();
    }
    shell.showSettings();
    for (int tab = 0; tab < settingsTabs(model).size(); ++tab)
        static_cast<SettingsView*>(window(u"settings"_s))->select(tab);
    settle();
}

// All that can be read somewhere, but what the user has typed.
QSet<QString> texts() {
    QSet<QString> texts;
    for (const QWidget* widget : QApplication::allWidgets()) {
        texts << widget->windowTitle() << widget->toolTip() << widget->accessibleName()
              << widget->accessibleDescription();
        for (const QAction* action : widget->actions()) texts << action->text();
        if (const auto* label = qobject_cast<const QLabel*>(widget)) texts << label->text();
        if (const auto* button = qobject_cast<const QAbstractButton*>(widget)) texts << button->text();
        // The placeholder is the program's own text; text() would be what the user has typed.
        if (const auto* field = qobject_cast<const QLineEdit*>(widget)) texts << field->placeholderText();
        if (const auto* box = qobject_cast<const QComboBox*>(widget))
            for (int index = 0; index < box->count(); ++index) texts << box->itemText(index);
    }
    return texts;
}

class AppShellTests : public testing::Test {
protected:
    ~AppShellTests() override { Preferences::remove(u"app.language"_s); }

    const Profile profile;
};

}  // namespace

// Whatever stands on a page or in a tab, now or later, has to read like one that is made in this language.
TEST_F(AppShellTests, ChangesTheLanguageOfAllThatIsOpen) {
    AppModel model;
    model.projects.newProject(u"Film"_s);
    // Declared outside the block, because the texts are compared after the first shell and its
    // widgets are gone. Otherwise texts() would find the old widgets again and no difference could
    // show.
    QSet<QString> changed;
    {
        AppShell shell(model);
        openAll(shell, model);
        auto* typed = new QLineEdit(window(u"main"_s));
        // The typed words are also a text of the program. A translation that goes by the content
        // of a field would change them, so they must still be English afterwards.
        typed->setText(ui(u"getippt"_s, u"typed"_s));
        model.settings.setLanguage(ReportLanguage::de);
        openAll(shell, model);  // pages that are not in view follow when they are opened
        EXPECT_EQ(typed->text(), u"typed"_s);
        openAll(shell, model);  // a page that is hidden is drawn when it is shown
        changed = texts();
    }
    // This shell is made in German from the start and serves as the model. Whatever the changed
    // shell shows beyond it was not translated.
    AppShell fresh(model);
    openAll(fresh, model);
    for (const QString& text : changed - texts())
        ADD_FAILURE() << "stays in the old language: " << text.toStdString()
                      << "\nA text of ui() reaches its widget as it is, or is displayed again by a Redraw.";
    // The comparison alone would also succeed if both shells had stayed English, so some German
    // texts have to be there.
    for (const auto& text : {u"Zwei Zielplatten anschließen"_s, u"Beim Anmelden starten"_s, u"Beenden"_s,
                             u"Hell"_s, u"Karte oder Ordner hinzufügen …"_s})
        EXPECT_TRUE(changed.contains(text)) << text.toStdString();
}

TEST_F(AppShellTests, KeepsThePageAndUnsavedEditsWhenTheLanguageChanges) {
    AppModel model;
    model.context->projects->add(Project("Film"), true);
    AppShell shell(model);
    shell.showWindow();
    model.select(SidebarItem::projects);
    ASSERT_TRUE(happens([] { return isShown(u"Report language"_s); }));
    // Edits the draft without saving it, so the stored project can't bring the new value back if
    // the page is built again.
    model.projects.draft.edit([](Project& project) { project.production = "Nordfilm"; });
    ASSERT_TRUE(happens([] { return isShown(u"Not saved"_s); }));
    model.settings.setLanguage(ReportLanguage::de);
    ASSERT_TRUE(happens([] { return isShown(u"Sprache der Berichte"_s); }));
    EXPECT_TRUE(isShown(u"Nicht gesichert"_s));
    EXPECT_EQ(model.projects.draft.project()->production, "Nordfilm");
}

TEST_F(AppShellTests, TheIntroductionCoversNoButtonThatItTalksAbout) {
    AppModel model;
    AppShell shell(model);
    shell.showWindow();
    showOnboardingStep(model, 1);
    ASSERT_TRUE(happens([] { return isShown(u"1. One project per shoot"_s); }));
    model.context->projects->add(Project("Film"), true);
    QWidget* const main = window(u"main"_s);
    // childAt() gives the topmost child at a point. If the introduction lies over the button, it
    // gives another widget and the comparison fails. The point is near the upper left corner, in
    // the window's coordinates.
    const auto canClick = [&](const QString& name) {
        return std::ranges::any_of(
            main->findChildren<QAbstractButton*>(), [&](const QAbstractButton* button) {
                return button->text() == name &&
                       main->childAt(button->mapTo(main, QPoint(10, 3))) == button;  // all of it
            });
    };
    EXPECT_TRUE(happens([&] { return canClick(u"Save as template"_s); }));
    EXPECT_TRUE(canClick(u"Next"_s));
}

TEST_F(AppShellTests, TheIntroductionSqueezesNothing) {
    AppModel model;
    AppShell shell(model);
    shell.showWindow();
    QWidget* const main = window(u"main"_s);
    // The smallest size leaves the least room, so a layout that fits here has the hardest case
    // behind it.
    main->resize(main->minimumSize());
    for (const int step : {7, 8, 9}) {  // the longest one, after another page
        showOnboardingStep(model, step);
        settle();
    }
    // A layout without enough room makes widgets lower than their size hint, which cuts off the
    // text of a button.
    const auto isSqueezed = [](const QAbstractButton* button) {
        return button->isVisible() && button->height() < button->sizeHint().height();
    };
    EXPECT_TRUE(
        happens([&] { return std::ranges::none_of(main->findChildren<QAbstractButton*>(), isSqueezed); }));
}

TEST_F(AppShellTests, AListCanBeScrolledClearOfTheIntroduction) {
    AppModel model;
    model.projects.newProject(u"Film"_s);
    for (int number = 0; number < 30; ++number)
        model.context->history->upsert({.projectID = model.projects.active()->id, .roll = u"A001"_s});
    AppShell shell(model);
    shell.showWindow();
    showOnboardingStep(model, 5);
    const QWidget* const main = window(u"main"_s);
    // Looked up anew on each call, so no pointer to a replaced table is kept. The 30 rows tell the
    // history from other tables; until it is filled and visible, the result is null.
    const auto table = [&]() -> QTableView* {
        for (auto* view : main->findChildren<QTableView*>())
            if (view->isVisible() && view->model()->rowCount() == 30) return view;
        return nullptr;
    };
    ASSERT_TRUE(happens([&] { return table() && isShown(u"5. History"_s); }));
    const auto* card = main->findChild<OnboardingCard*>();
    // Scrolls again on each attempt, because the maximum can still grow while the layout settles.
    // Row 29 is the last of 30. Its lower edge has to lie above the upper edge of the card, both
    // measured in the main window.
    EXPECT_TRUE(happens([&] {
        table()->verticalScrollBar()->setValue(table()->verticalScrollBar()->maximum());
        const QRect last = table()->visualRect(table()->model()->index(29, 0));
        const int end = table()->viewport()->mapTo(main, last.bottomLeft()).y();
        return end > 0 && end < card->mapTo(main, QPoint()).y();
    }));
}

TEST_F(AppShellTests, ShowsEachMessageUntilItIsRead) {
    AppModel model;
    AppShell shell(model);
    shell.showWindow();
    const QString first = u"“A001” is being copied."_s, second = u"“A002” is being copied."_s;
    model.message.show(first);
    ASSERT_TRUE(happens([&] { return isShown(first); }));
    model.message.show(second);
    // The second message arrives while the first is still open and must not replace it. Closing
    // the first brings up the second, and after both the model holds none.
    for (const QString& text : {first, second}) {
        ASSERT_TRUE(happens([&] { return isShown(text); }));
        static_cast<QDialog*>(QApplication::activeModalWidget())->reject();
        EXPECT_TRUE(happens([&] { return !isShown(text); }));
    }
    EXPECT_EQ(model.message.text(), std::nullopt);
}

TEST_F(AppShellTests, AsksOnlyForAsLongAsSomethingWouldBeInterrupted) {
    AppModel model;
    AppShell shell(model);
    // The work lasts as long as this handle. Its reset() below takes the reason for the question
    // away, and the question has to close without an answer.
    auto work = model.backgroundWork.begin();
    shell.requestQuit();
    const QString question = ui("Vasterline arbeitet noch.", "Vasterline is still working.");
    ASSERT_TRUE(happens([&] { return isShown(question); }));
    work.reset();
    EXPECT_TRUE(happens([&] { return !isShown(question); }));
}
