/*
 * Builds the four steps of the day close as sections of one scrolling page and shows a
 * DayCloseContent in them. The make functions create the widgets once; display() hands the parts
 * of the content to its overloads and shows or hides the sections by the current step. Clicks only
 * emit signals, and what they cause comes back with a later display(). The member next remembers
 * the button that is due, and focusNext() gives it the keyboard focus when it changes or the page
 * is shown.
 */
#include "DayClose/DayClosePage.h"

#include "Components/SafeBanner.h"
#include "Components/StepHeader.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"

using Step = DayCloser::Step;

namespace {

constexpr int readable = 700;  // wider lines are hard to read

// Things side by side, with room behind them.
QWidget* row(const QList<QWidget*>& widgets) {
    auto* widget = new QWidget;
    auto* row = rowIn(widget, 8);
    for (QWidget* one : widgets) row->addWidget(one);
    row->addStretch();
    return widget;
}

// The cap applies to the label, not to the column, so lists and rows may still use the full width.
Label* wrapped(DS::Font font, DS::Color color, const QString& text = {}) {
    auto* label = new Label(text, font, color, Label::Fit::wrapped);
    label->setMaximumWidth(readable);
    return label;
}

// Return presses it while it has the focus.
Button* filled(const QString& text) {
    auto* button = new Button(text, Button::Kind::prominent);
    button->setAutoDefault(true);
    return button;
}

ListBox<NoticeLine, Notice>* noticeList() {
    return new ListBox<NoticeLine, Notice>(lines(4));
}

}  // namespace

// Row type of the file list. Its display() hides the one of Button, hence the qualified call; the
// click is connected where the list creates the link, because it needs the path.
class DayClosePage::FileLink : public Button {
public:
    FileLink() : Button(Kind::link) {}
    void display(const DayCloseContent::File& file) { Button::display(file.title); }
};

DayClosePage::DayClosePage()
    : steps(
          new StepHeader({ui(u"Platten prüfen"_s, u"Check drives"_s), ui(u"Tagesbericht"_s, u"Day report"_s),
                          ui(u"Auswerfen"_s, u"Eject"_s), ui(u"Fertig"_s, u"Done"_s)})),
      summary(wrapped(DS::body, DS::textSecondary)),
      withoutReport(noticeList()),
      resumeHint(wrapped(DS::caption, DS::textSecondary)) {
    sections()->addWidget(new Label(ui(u"Tagesabschluss"_s, u"Day close"_s), DS::title1));
    sections()->addWidget(steps);
    sections()->addWidget(summary);
    auto* notes = new QWidget;
    auto* inNotes = columnIn(notes, 4);
    inNotes->addWidget(withoutReport);
    inNotes->addWidget(resumeHint);
    // The braces run the make functions from left to right, which is also the order of the
    // sections on the page.
    for (QWidget* section : std::initializer_list<QWidget*>{notes, makeCheck(), makeResult(), makeReport(),
                                                            makeWrapUp(), makeEnd()})
        sections()->addWidget(section);
    // Has to come last: display() uses widgets that the make functions have just created. The
    // default content is at the check step, which hides the other steps from the start.
    display(DayCloseContent());
}

// --- the steps ---------------------------------------------------------------------------------------------

QWidget* DayClosePage::makeCheck() {
    check = new QWidget;
    auto* column = columnIn(check, 16);
    column->addWidget(wrapped(
        DS::body, DS::textSecondary,
        ui(u"Die Karten von heute wurden beim Kopieren schon Byte für Byte mit der Karte verglichen. Die Schnellprüfung kontrolliert deshalb, ob jede Datei mit der richtigen Größe auf beiden Platten liegt, ob die Prüflisten beider Platten übereinstimmen, und liest erste, letzte und einige zufällige Clips komplett nach. Das dauert Sekunden. Die vollständige Prüfung liest alles noch einmal, beide Platten gleichzeitig."_s,
           u"Today's cards were compared byte by byte with the card while copying. The quick check therefore makes sure every file is on both drives with the right size, that both drives' checksum lists agree, and reads the first, last and a few random clips in full. It takes seconds. The full check reads everything again, both drives at once."_s)));
    // No title yet: display() sets it, since it changes while a check runs.
    quickCheck = filled({});
    fullCheck = new Button;
    stopCheck = new Button(ui(u"Abbrechen"_s, u"Cancel"_s));
    checking = new Spinner;
    reading = new Label(DS::caption, DS::textSecondary);
    column->addWidget(row({quickCheck, fullCheck, stopCheck, checking, reading}));
    // The argument tells the kind of check: true for the quick one, false for the full one.
    connect(quickCheck, &QPushButton::clicked, this, [this] { emit checkRequested(true); });
    connect(fullCheck, &QPushButton::clicked, this, [this] { emit checkRequested(false); });
    connect(stopCheck, &QPushButton::clicked, this, &DayClosePage::stopRequested);
    return check;
}

QWidget* DayClosePage::makeResult() {
    result = new QWidget;
    auto* column = columnIn(result, 8);
    column->addWidget(headline = new NoticeLine);
    column->addWidget(explanation = wrapped(DS::caption, DS::textTertiary));
    column->addWidget(issues = new ListBox<WarningRow, Issue>(lines(8)));
    // A widget of its own, so that headline, warnings and clips can be hidden together.
    sound = new QWidget;
    auto* inSound = columnIn(sound, 4);
    inSound->setContentsMargins(0, 16, 0, 0);
    inSound->addWidget(soundHeadline = new NoticeLine);
    inSound->addWidget(soundWarnings = wrapped(DS::body, DS::textPrimary));
    inSound->addWidget(clipsWithoutSound = wrapped(DS::dataSmall, DS::textSecondary));
    column->addWidget(sound);
    return result;
}

QWidget* DayClosePage::makeReport() {
    report = new QWidget;
    auto* column = columnIn(report, 12);
    column->addWidget(reportFailure = new NoticeLine);
    writeReport = filled(ui(u"Tagesbericht schreiben"_s, u"Write day report"_s));
    writing = new Spinner;
    column->addWidget(row({writeReport, writing}));
    connect(writeReport, &QPushButton::clicked, this, &DayClosePage::reportRequested);
    return report;
}

QWidget* DayClosePage::makeWrapUp() {
    wrapUp = new QWidget;
    auto* column = columnIn(wrapUp, 16);
    column->addWidget(warnings = noticeList());
    // The second argument makes the link for a file. It captures the path at that time, while
    // FileLink::display() changes only the title, so a link must not be reused for another path.
    column->addWidget(files = new ListBox<FileLink, DayCloseContent::File>(
                          lines(4), [this](const DayCloseContent::File& file) {
                              auto* link = new FileLink;
                              connect(link, &QPushButton::clicked, this,
                                      [this, path = file.id] { emit fileRequested(path); });
                              return link;
                          }));

    auto* outgoing = new QWidget;
    auto* inOutgoing = columnIn(outgoing, 8);
    column->addWidget(outgoing);
    handOver = new Button(ui(u"Schnittübergabe erstellen …"_s, u"Make editing handover …"_s),
                          Button::Kind::plain, Symbol::film);
    inOutgoing->addWidget(row(
        {handOver, new Label(ui(u"Ordner mit Avid-ALE, Premiere-XML, Resolve-CSV, Proxys und Berichten"_s,
                                u"Folder with Avid ALE, Premiere XML, Resolve CSV, proxies and reports"_s),
                             DS::caption, DS::textTertiary)}));
    inOutgoing->addWidget(handoverLog = wrapped(DS::caption, DS::textPrimary));
    inOutgoing->addWidget(mailLog = wrapped(DS::caption, DS::textPrimary));
    mail = new Button(ui(u"Tagesbericht per Mail …"_s, u"Mail day report …"_s), Button::Kind::plain,
                      Symbol::mail);
    recipients = new Label(DS::caption, DS::textTertiary, Label::Fit::shortened);
    // Kept as one widget: without a report to mail, button and recipients disappear together.
    inOutgoing->addWidget(mailRow = row({mail, recipients}));

    auto* storage = new QWidget;
    auto* inStorage = columnIn(storage, 4);
    inStorage->addWidget(places = wrapped(DS::body, DS::textPrimary));
    inStorage->addWidget(apart = wrapped(DS::body, DS::warn,
                                         ui(u"Platten getrennt transportieren und lagern."_s,
                                            u"Transport and store the drives separately."_s)));
    column->addWidget(storage);
    eject = filled(ui(u"Platten sicher auswerfen"_s, u"Eject drives safely"_s));
    keep = new Button(ui(u"Nicht auswerfen"_s, u"Don't eject"_s));
    ejecting = new Spinner;
    checkAgain = new Button(ui(u"Neu beginnen"_s, u"Start over"_s));
    column->addWidget(row({eject, keep, checkAgain, ejecting}));

    connect(handOver, &QPushButton::clicked, this, &DayClosePage::handoverRequested);
    connect(mail, &QPushButton::clicked, this, &DayClosePage::mailRequested);
    connect(eject, &QPushButton::clicked, this, &DayClosePage::ejectRequested);
    connect(keep, &QPushButton::clicked, this, &DayClosePage::finishRequested);
    connect(checkAgain, &QPushButton::clicked, this, &DayClosePage::startOverRequested);
    return wrapUp;
}

QWidget* DayClosePage::makeEnd() {
    end = new QWidget;
    auto* column = columnIn(end, 24);
    column->addWidget(banner = new SafeBanner);
    column->addWidget(delivery = wrapped(DS::body, DS::textSecondary));
    ejectAgain = filled(ui(u"Platten sicher auswerfen"_s, u"Eject drives safely"_s));
    startOver = filled(ui(u"Neu beginnen"_s, u"Start over"_s));
    ejectingAgain = new Spinner;
    column->addWidget(row({ejectAgain, startOver, ejectingAgain}));
    // The same signals as in the wrap-up, so a receiver cannot tell from them which step was on
    // the page.
    connect(ejectAgain, &QPushButton::clicked, this, &DayClosePage::ejectRequested);
    connect(startOver, &QPushButton::clicked, this, &DayClosePage::startOverRequested);
    return end;
}

// --- showing them ------------------------------------------------------------------------------------------

void DayClosePage::display(const DayCloseContent& content) {
    // The header gets the step as a number, so the values of the enum have to follow the order of
    // the titles given in the constructor.
    steps->display(int(content.step));
    summary->display(content.summary);
    withoutReport->display(content.withoutReport);
    resumeHint->display(content.resumeHint);
    // The hint has no say here: dayCloseContent() sets it only for a card that also has a notice
    // in the list.
    withoutReport->parentWidget()->setVisible(!content.withoutReport.isEmpty());

    // The result stays in view while the report is written and goes with the wrap-up. The
    // comparison needs check and report to come before the other steps in the enum.
    const bool showsResult = content.result && content.step <= Step::report;
    if (showsResult) display(*content.result);
    result->setVisible(showsResult);
    display(content.check);
    check->setVisible(content.step == Step::check);
    reportFailure->display(content.report.failure);
    writeReport->setEnabled(!content.report.isWriting);
    writing->setVisible(content.report.isWriting);
    report->setVisible(content.step == Step::report);
    // A hidden wrap-up or end is not refreshed; it keeps what it last showed until its step is
    // current again.
    if (content.step == Step::wrapUp) display(content.wrapUp);
    wrapUp->setVisible(content.step == Step::wrapUp);
    if (content.step == Step::done) display(content.end);
    end->setVisible(content.step == Step::done);

    // The one button Return should press in this step. This has to follow the displays above,
    // because they decide whether the button is enabled.
    Button* button = content.step == Step::check    ? quickCheck
                     : content.step == Step::report ? writeReport
                     : content.step == Step::wrapUp ? eject
                     : content.end.canEjectAgain    ? ejectAgain
                                                    : startOver;
    // A button that is disabled, such as quickCheck during a check, is no target; null sends the
    // focus to the step header.
    if (!button->isEnabled()) button = nullptr;
    // exchange() returns the former target, so focus moves only when the target changes. Displays
    // that only update texts leave it where the user has put it.
    if (std::exchange(next, button) != button) focusNext();
}

void DayClosePage::display(const DayCloseContent::Check& step) {
    quickCheck->display(step.quick);
    fullCheck->display(step.full);
    // While a check runs canStart is false, so both start buttons are off just when cancel and
    // spinner are shown.
    for (Button* button : {quickCheck, fullCheck}) button->setEnabled(step.canStart);
    for (QWidget* widget : std::initializer_list<QWidget*>{stopCheck, checking})
        widget->setVisible(step.isRunning);
    reading->display(step.reading);
}

void DayClosePage::display(const DayCloseContent::Result& found) {
    headline->display(found.headline);
    explanation->display(found.explanation);
    issues->display(found.issues);
    soundHeadline->display(found.sound);
    soundWarnings->display(found.soundWarnings.join(u'\n'));
    clipsWithoutSound->display(found.clipsWithoutSound);
    sound->setVisible(!found.sound.text.isEmpty());
}

void DayClosePage::display(const DayCloseContent::WrapUp& step) {
    warnings->display(step.warnings);
    files->display(step.files);
    handOver->setEnabled(step.canHandOver);
    handoverLog->display(step.handoverLog);
    mailLog->display(step.mailLog);
    mail->setEnabled(step.canMail);
    recipients->display(step.recipients);
    mailRow->setVisible(step.hasMail);
    places->display(step.places.join(u'\n'));
    apart->setVisible(!step.places.isEmpty());
    checkAgain->setVisible(step.canStartOver);
    checkAgain->display(step.startOver);
    eject->setEnabled(step.canEject);
    // These two wait only for the ejecting. eject follows canEject, which is also off during a
    // hand-over.
    for (Button* button : {keep, checkAgain}) button->setEnabled(!step.isEjecting);
    ejecting->setVisible(step.isEjecting);
}

void DayClosePage::display(const DayCloseContent::End& last) {
    banner->display({last.verdict.state}, last.verdict.title, last.detail);
    delivery->display(last.delivery);
    ejectAgain->setVisible(last.canEjectAgain);
    startOver->display(last.startOver);
    // Only one button stands out: while a drive can be ejected again, that is the main action and
    // starting over steps back.
    startOver->setKind(last.canEjectAgain ? Button::Kind::plain : Button::Kind::prominent);
    for (Button* button : {ejectAgain, startOver}) button->setEnabled(!last.isEjecting);
    ejectingAgain->setVisible(last.isEjecting);
}

void DayClosePage::focusNext() {
    // Takes no focus from a dialog and sets none on a hidden page. next is kept all the same, and
    // showEvent() catches up for the hidden page.
    if (!isVisible() || QApplication::activeModalWidget()) return;
    if (next)
        next->setFocus();
    else
        steps->setFocus();  // while something runs, Return does nothing
}

void DayClosePage::showEvent(QShowEvent* event) {
    ScrollPage::showEvent(event);
    // Whoever comes here with the keys, through the sidebar or the introduction, goes on there.
    const QWidget* const focus = QApplication::focusWidget();
    // Qt sets this attribute on the window when the user moves the focus by keyboard. So focus is
    // taken if no widget or only the window has it, or if the user did not come by keys; otherwise
    // it stays put.
    if (!focus || focus == window() || !window()->testAttribute(Qt::WA_KeyboardFocusChange)) focusNext();
}
