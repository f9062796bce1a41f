/*
 * Keeps a combo box whose first entry, a dash, means none, and whose other entries follow the list
 * in shown. The entries are rebuilt only when the choices differ from that list. Setting the index
 * in code does not emit chosen, because activated fires only for the user.
 */
#include "Components/Picker.h"

#include <QAbstractItemView>

#include "Design/Boxes.h"
#include "Design/Label.h"

Picker::Picker(const QString& name, int width) {
    setAccessibleName(name);
    setFixedWidth(width);
    setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(8);
    addItem(u"–"_s);
    // Entries are one ahead of the list: entry 2 is shown[1], and entry 0 gives an empty id.
    connect(this, &QComboBox::activated, this,
            [this](int index) { emit chosen(index > 0 ? shown[index - 1].id : QString()); });
}

// The row becomes the picker's parent, and so deletes it with itself.
QWidget* Picker::withName() {
    auto* both = new QWidget;
    auto* row = rowIn(both, 8);
    row->addWidget(new Label(accessibleName()));
    row->addWidget(this);
    return both;
}

void Picker::display(const QList<Choice>& choices, const QString& chosen) {
    const bool hasChanged = choices != shown;
    if (hasChanged) {
        shown = choices;
        clear();
        addItem(u"–"_s);
        for (const Choice& choice : choices) addItem(choice.title);
    }
    const auto found = std::ranges::find(shown, chosen, &Choice::id);
    setCurrentIndex(found == shown.end() ? 0 : int(found - shown.begin()) + 1);
    if (hasChanged && view()->isVisible()) showPopup();  // else it keeps its size, and hides what is new
}
