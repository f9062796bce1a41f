/*
 * Lays out the table of found clips above a bar with the filter, the progress, the count and the
 * save button. It doesn't search by itself: it emits changed() when the filter is toggled and
 * saveRequested() when the button is clicked, and display() shows whatever content it is handed.
 * The owner reads onlyClips() to learn the state of the filter.
 */
#include "HistoryPage/FootageSearch.h"

#include <QCheckBox>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "HistoryPage/FootageFinder.h"

namespace {

QString countText(const FootageContent& content) {
    constexpr qsizetype limit = FootageFinder::limit;
    if (!content.hasAnswer) return {};
    // A list as long as the limit is taken as cut off: 1999 hits read "1999 hits", while 2000 read
    // "First 2000 hits, please narrow the search".
    if (content.hits.size() < limit)
        return ui(u"%1 Treffer"_s, content.hits.size() == 1 ? u"%1 hit"_s : u"%1 hits"_s,
                  content.hits.size());
    return ui(u"Die ersten %1 Treffer, bitte genauer suchen"_s, u"First %1 hits, please narrow the search"_s,
              limit);
}

}  // namespace

FootageSearch::FootageSearch()
    : table(new FootageTable),
      clips(new QCheckBox(ui(u"Nur Clips"_s, u"Clips only"_s))),
      spinner(new Spinner),
      count(new Label(DS::caption, DS::textSecondary)),
      save(new Button(ui(u"Liste sichern …"_s, u"Save list …"_s))) {
    auto* column = columnIn(this, 0);
    column->addWidget(table, 1);
    column->addWidget(new Hairline(Qt::Horizontal));
    auto* bar = new QHBoxLayout;
    bar->setContentsMargins(12, 8, 12, 8);
    bar->setSpacing(12);
    bar->addWidget(clips);
    bar->addWidget(spinner);
    bar->addWidget(count);
    bar->addStretch();
    bar->addWidget(
        new Label(ui(u"Grün = Platte angeschlossen. Kennt alle Kopien, die Vasterline geprüft hat."_s,
                     u"Green = drive connected. Knows every copy Vasterline verified."_s),
                  DS::caption, DS::textTertiary, Label::Fit::shortened));
    bar->addWidget(save);
    column->addLayout(bar);
    // Set before the signal is connected, so that building the widget doesn't emit changed().
    clips->setChecked(true);
    connect(clips, &QCheckBox::toggled, this, &FootageSearch::changed);
    connect(save, &QPushButton::clicked, this, &FootageSearch::saveRequested);
}

void FootageSearch::display(const FootageContent& content) {
    table->display(content.hits, content.projects);
    // The note claims that nothing was found, so it stays empty until an answer is there and no
    // search is running.
    table->setNote(content.isSearching || !content.hasAnswer
                       ? QString()
                       : ui(u"Kein Clip gefunden."_s, u"No clip found."_s));
    spinner->setVisible(content.isSearching);
    count->display(countText(content));
    save->setEnabled(!content.hits.isEmpty());
}

bool FootageSearch::onlyClips() const {
    return clips->isChecked();
}

void FootageSearch::startOver() {
    // Keeps the checkbox from emitting toggled, and so this widget from emitting changed().
    // Whoever calls this has to take up the new filter on their own.
    const QSignalBlocker quiet(clips);
    clips->setChecked(true);
    table->clearSelection();
}
