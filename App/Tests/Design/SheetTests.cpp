/*
 * Opens sheets without a parent and checks which widget has the focus, which button Return presses
 * and how the height follows the width. The handlers of the buttons are empty or only write down
 * that they ran.
 */
#include "Design/Sheet.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLineEdit>

#include "Design/Label.h"

TEST(Sheet, GivesTheFocusToAFieldElseToTheProminentButton) {
    // On some desktops, Return presses the button that has the focus: it must not be one that ends a copy.
    Sheet question(u"Quit?"_s, nullptr);
    // The sheet lives on the stack, so it must not delete itself when it is closed.
    question.setAttribute(Qt::WA_DeleteOnClose, false);
    question.addButton(u"Quit anyway"_s, Button::Kind::plain, [] {});
    const Button* keep = question.addButton(u"Keep running"_s, Button::Kind::prominent, [] {});
    question.open();
    // focusWidget names the child that has or would get the focus, so the test does not depend on
    // the window being active.
    EXPECT_EQ(question.focusWidget(), keep);

    Sheet form(u"New project"_s, nullptr);
    form.setAttribute(Qt::WA_DeleteOnClose, false);
    auto* name = new QLineEdit;
    form.content()->addWidget(name);
    form.addButton(u"Create"_s, Button::Kind::prominent, [] {});
    form.open();
    EXPECT_EQ(form.focusWidget(), name);
}

TEST(Sheet, ReturnOnCancelCancels) {
    Sheet sheet(u"Replace?"_s, nullptr);
    sheet.setAttribute(Qt::WA_DeleteOnClose, false);
    QStringList pressed;
    Button* cancel = sheet.addButton(u"Cancel"_s, Button::Kind::plain, [&] { pressed << u"Cancel"_s; });
    sheet.addButton(u"Replace"_s, Button::Kind::prominent, [&] { pressed << u"Replace"_s; });
    sheet.open();
    cancel->setFocus();
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {});
    QApplication::sendEvent(cancel, &key);
    // Exactly one entry shows that Return pressed the focused button and did not reach the
    // prominent one as well.
    EXPECT_EQ(pressed, QStringList{u"Cancel"_s});
}

TEST(Sheet, GivesBackTheRoomThatItNeededForAMoment) {
    Sheet sheet(u"Quit?"_s, nullptr);
    sheet.setAttribute(Qt::WA_DeleteOnClose, false);
    // 60 times 12 characters are far more than one line, so a narrower sheet has to become higher.
    auto* text =
        new Label(QString(u"Many words. "_s).repeated(60), DS::body, DS::textPrimary, Label::Fit::wrapped);
    sheet.content()->addWidget(text);
    sheet.addButton(u"OK"_s, Button::Kind::prominent, [] {});
    sheet.open();
    const auto heightAt = [&](int width) {
        sheet.resize(width, sheet.height());
        // The sheet adapts its height while events are processed, so the height is read only after
        // that.
        QApplication::processEvents();
        return sheet.height();
    };
    const int usual = heightAt(600);
    EXPECT_GT(heightAt(200), usual);
    EXPECT_EQ(heightAt(600), usual);
    // This height is above what the text needs, and the sheet must keep it because it was chosen
    // and not forced by the text.
    sheet.resize(600, usual + 100);  // by hand
    QApplication::processEvents();
    EXPECT_EQ(sheet.height(), usual + 100);
}
