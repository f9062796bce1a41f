/*
 * Switches the language while a project editor is open and compares its texts with those of an
 * editor opened afterwards. Both show the same state, so any difference is a text that was not
 * translated. The order matters: the preference is set first, then the fixed texts are translated,
 * then the state is displayed again.
 */
#include <gtest/gtest.h>

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "Design/UiTexts.h"
#include "Platform/Preferences.h"
#include "Projects/CamerasSection.h"
#include "Projects/ProjectEditor.h"

namespace {

// Collects the texts in the order of the child widgets, so two windows can be compared entry by
// entry only if they are built alike. Empty texts are left out.
QStringList textsOf(const QWidget& window) {
    QStringList texts;
    for (const auto* widget : window.findChildren<QWidget*>()) {
        texts << widget->accessibleName() << widget->accessibleDescription() << widget->toolTip();
        if (const auto* label = qobject_cast<const QLabel*>(widget)) texts += label->text();
        if (const auto* button = qobject_cast<const QPushButton*>(widget)) texts += button->text();
        if (const auto* field = qobject_cast<const QLineEdit*>(widget)) texts += field->placeholderText();
        if (const auto* picker = qobject_cast<const QComboBox*>(widget))
            for (int index = 0; index < picker->count(); ++index) texts += picker->itemText(index);
    }
    texts.removeAll(QString());
    return texts;
}

}  // namespace

// The open editor speaks the new language at once, like one that is opened afterwards.
TEST(ProjectEditor, ChangesItsLanguageInPlace) {
    ProjectEditorState state{.project = Project("Film")};
    state.project.templates.video = "{project}/Material/{roll}";
    addCamera(state.project, {});
    Preferences::set("app.language", QString("de"));
    ProjectEditor open;
    open.display(state);
    Preferences::set("app.language", QString("en"));
    UiTexts::translate();
    open.display(state);
    ProjectEditor next;
    next.display(state);
    const QStringList shown = textsOf(open), expected = textsOf(next);
    // Stops here if the numbers differ, since the loop uses one index for both lists.
    ASSERT_EQ(shown.size(), expected.size());
    for (int i = 0; i < shown.size(); ++i) EXPECT_EQ(shown[i].toStdString(), expected[i].toStdString());
    Preferences::remove("app.language");
}
