/*
 * Connects the state of updates in the model with the banner and the sheet that show it. Buttons
 * lead to Updates through the join() functions, and the changed state comes back as a fresh
 * UpdateOffer. LiveUpdateSheet redraws with the model and decides each time whether its sheet has
 * to be opened, refreshed, put off or closed.
 */
#include "Updates/LiveUpdates.h"

#include <QApplication>

#include "Design/Redraw.h"
#include "Model/AppModel.h"
#include "Platform/Desktop.h"

using namespace std::chrono_literals;

namespace {

// Serves banner and sheet alike. The address is looked up at the click, so it belongs to the
// version known by then; without one the click does nothing.
void join(UpdateActions& actions, Updates& updates) {
    QObject::connect(&actions, &UpdateActions::downloadRequested, &updates, &Updates::download);
    QObject::connect(&actions, &UpdateActions::installRequested, &updates, &Updates::install);
    QObject::connect(&actions, &UpdateActions::browserRequested, &updates, [&updates] {
        const auto url = updates.update() ? updates.update()->downloadURL() : std::nullopt;
        if (url) Desktop::open(*url);
    });
}

// Goes by the attribute Qt uses for widgets that accept input methods, so no list of classes is
// needed. No focus widget counts as no text field.
bool isTextField(const QWidget* widget) {
    return widget && widget->testAttribute(Qt::WA_InputMethodEnabled);
}

}  // namespace

void join(UpdateBanner& banner, AppModel& model) {
    join(*banner.actions, model.updates);
    QObject::connect(&banner, &UpdateBanner::notesRequested, &model.updates, &Updates::openSheet);
    QObject::connect(&banner, &UpdateBanner::dismissed, &model.updates, &Updates::dismiss);
}

std::optional<UpdateOffer> offeredOnToday(const AppModel& model) {
    auto offer = UpdateOffer::of(model.updates, model.copiesBusy());
    return offer && offer->hasDownload && !model.updates.isDismissed() ? offer : std::nullopt;
}

LiveUpdateSheet::LiveUpdateSheet(AppModel& model, QWidget* window)
    : QObject(window), model(model), window(window), redraw(new Redraw(window, [this] { draw(); })) {
    redraw->watch(model);
    later.setSingleShot(true);
    connect(&later, &QTimer::timeout, redraw, &Redraw::request);
}

// Once a sheet exists, isWelcome() is no longer asked, so typing elsewhere does not stop its
// updates.
void LiveUpdateSheet::draw() {
    const auto offer = UpdateOffer::of(model.updates, model.copiesBusy());
    if (!offer || !model.updates.wantsSheet()) {
        if (sheet) sheet->close();
        return;
    }
    // Focus and dialogs can change without a change in the model, so the question is put again
    // after a second, through the same redraw.
    if (!sheet && !isWelcome()) return later.start(1s);
    if (!sheet) open();
    sheet->display(*offer);
    if (!sheet->isVisible()) sheet->open();
}

// Asking for the sheet lifts just the check for a text field. A hidden or minimised window and an
// open dialog or popup hold it back in either case.
bool LiveUpdateSheet::isWelcome() const {
    if (!window->isVisible() || window->isMinimized()) return false;
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) return false;
    return model.updates.isSheetAskedFor() || !isTextField(QApplication::focusWidget());
}

// The connections are made once per sheet. The QPointer turns null if the sheet is deleted, and
// draw() then makes a new one; a sheet that is merely hidden is opened again as it is.
void LiveUpdateSheet::open() {
    sheet = new UpdateSheet(window);
    join(*sheet->actions, model.updates);
    connect(sheet, &UpdateSheet::dismissed, &model.updates, &Updates::dismiss);
    connect(sheet, &QDialog::finished, &model.updates, &Updates::closeSheet);
}
