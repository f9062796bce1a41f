/*
 * Condenses the numbers of the proxy queue into texts and shows them in one row. An empty text is
 * what hides the row: proxyStatus() returns it when nothing runs, waits or has failed, and
 * display() looks for it. The spinner and the stop button appear only while there is work.
 */
#include "Today/ProxyStatusLine.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Spinner.h"

ProxyStatus proxyStatus(int finished, int waiting, const std::optional<QString>& current,
                        const QStringList& errors) {
    // A current proxy is enough to be busy: 3 finished, none waiting and a current one give “3
    // done, 0 waiting”, followed by its name. The text for the finished state is reached only if
    // there are errors.
    const bool isBusy = current || waiting > 0;
    if (!isBusy && errors.isEmpty()) return {};
    ProxyStatus status{.isBusy = isBusy,
                       .text = isBusy ? ui(u"Proxys: %1 fertig, %2 warten"_s,
                                           u"Proxies: %1 done, %2 waiting"_s, finished, waiting)
                                      : ui(u"Proxys fertig (%1)"_s, u"Proxies done (%1)"_s, finished)};
    if (current) status.text += u" · "_s + *current;
    if (!errors.isEmpty()) {
        status.errors =
            ui(u"%1 Fehler"_s, errors.size() == 1 ? u"%1 error"_s : u"%1 errors"_s, errors.size());
        // The count names all errors, the help text lists only the last ten: of 12 it shows the
        // third to the twelfth. The minimum keeps last() from being asked for more than there are.
        status.errorList = errors.last(std::min<qsizetype>(errors.size(), 10)).join(u'\n');
    }
    return status;
}

ProxyStatusLine::ProxyStatusLine()
    : spinner(new Spinner),
      text(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      errors(new Label(DS::caption, DS::warn)),
      stop(new Button(ui(u"Proxys stoppen"_s, u"Stop proxies"_s), Button::Kind::link)) {
    auto* row = rowIn(this, 8);
    row->addWidget(spinner);
    row->addWidget(text);
    row->addWidget(errors);
    row->addStretch();
    row->addWidget(stop);
    stop->setFont(DS::caption);
    connect(stop, &QPushButton::clicked, this, &ProxyStatusLine::stopRequested);
}

void ProxyStatusLine::display(const ProxyStatus& status) {
    setVisible(!status.text.isEmpty());
    spinner->setVisible(status.isBusy);
    text->display(status.text);
    errors->display(status.errors);
    setHelp(errors, status.errorList);
    stop->setVisible(status.isBusy);
}
