/*
 * Lays the introduction card over the lower right of the pages and joins it to the model. Changes
 * in the model lead through Redraw to draw, which fills the card, switches the event filter of the
 * application and calls place. place also gives the scrollable areas extra room at their end.
 * Resizing and changing the page lead back to place.
 */
#include "Introduction/LiveOnboarding.h"

#include <QEvent>
#include <QScrollArea>
#include <QStackedWidget>

#include "Design/Redraw.h"
#include "Design/RoomBelow.h"
#include "Introduction/OnboardingStep.h"
#include "Model/AppModel.h"
#include "Support/ScreenshotDemo.h"
#include "Window/MainWindow.h"

namespace {

constexpr int margin = 24;

void makeRoomBelow(QAbstractScrollArea& area, int height) {
    if (auto* list = dynamic_cast<RoomBelow*>(&area)) return list->setRoomBelow(height);
    const auto* page = qobject_cast<QScrollArea*>(&area);
    QLayout* const column = page && page->widget() ? page->widget()->layout() : nullptr;
    if (!column) return;
    // Margins of the widget itself would squeeze what is on it.
    const char* const made = "roomBelow";  // what the margin has of us
    // Adds only the difference to the last call. From a margin of 16, a height of 200 gives 216;
    // calling again with 200 changes nothing, and 0 leads back to 16.
    column->setContentsMargins(column->contentsMargins() +
                               QMargins(0, 0, 0, height - column->property(made).toInt()));
    column->setProperty(made, height);
}

}  // namespace

void showOnboardingStep(AppModel& model, int step) {
    const QList<OnboardingStep> steps = onboardingSteps();
    // A step before the first or after the last is ignored, and the current one stays.
    if (step < 0 || step >= steps.size()) return;
    model.onboarding.show(step);
    model.select(steps[step].section);
}

LiveOnboarding::LiveOnboarding(AppModel& model, MainWindow& window)
    : QObject(&window), model(model), window(window), card(new OnboardingCard) {
    // A child of the stacked widget but not one of its pages, so it floats above whichever page is
    // current.
    card->setParent(window.pages());
    card->hide();
    connect(card, &OnboardingCard::stepRequested, this,
            [&model](int step) { showOnboardingStep(model, step); });
    connect(card, &OnboardingCard::closeRequested, &model.onboarding, &Onboarding::close);
    connect(card, &OnboardingCard::projectRequested, this, [&model] {
        model.onboarding.close();
        model.select(SidebarItem::projects);
    });
    connect(card, &OnboardingCard::languageChosen, &model.settings, &AppSettings::setLanguage);
    connect(window.pages(), &QStackedWidget::currentChanged, this, &LiveOnboarding::place);
    window.installEventFilter(this);
    auto* redraw = new Redraw(card, [this] { draw(); });
    redraw->watch(model.onboarding);
    redraw->watch(model.projects);
}

bool LiveOnboarding::eventFilter(QObject* object, QEvent* event) {
    // Starts at step 0 when the window appears, unless the introduction is done or a step is
    // already open, so showing the window again doesn't restart it.
    if (object == &window && event->type() == QEvent::Show && !ScreenshotDemo::isOn() &&
        !model.onboarding.isDone() && !model.onboarding.step())
        showOnboardingStep(model, 0);
    // Whatever the card lies on: some pages make their parts anew.
    if (event->type() == QEvent::Resize &&
        (object == window.pages() || qobject_cast<QAbstractScrollArea*>(object)))
        place();
    // The events are only watched and still reach their receivers.
    return false;
}

void LiveOnboarding::draw() {
    const auto& step = model.onboarding.step();
    if (step) card->display(*step, !model.context->projects->file().projects.isEmpty());
    // On the application the filter sees the events of all objects, so it is there only while a
    // step is shown. Installing it again does not add it twice.
    step ? qApp->installEventFilter(this) : qApp->removeEventFilter(this);
    // Must come before place, which gives or takes back the room depending on whether the card is
    // hidden.
    card->setVisible(step.has_value());
    place();
}

void LiveOnboarding::place() {
    const QSize size(card->width(), card->layout()->totalHeightForWidth(card->width()));
    const QWidget* const pages = window.pages();
    QPoint corner = pages->rect().bottomRight();
    int right = 0;
    for (auto* area : pages->findChildren<QAbstractScrollArea*>()) {
        if (area->verticalScrollBarPolicy() == Qt::ScrollBarAlwaysOff) continue;
        // What lies below the card can be scrolled clear of it, and buttons below that stay free.
        makeRoomBelow(*area, card->isHidden() ? 0 : size.height() + margin);
        const QPoint end = area->mapTo(pages, area->rect().bottomRight());
        // Areas on hidden pages have got their room by now, but don't decide where the card goes.
        // Of areas ending at x = 600 and x = 1000, the second sets the lower edge.
        if (!area->isVisibleTo(pages) || end.x() <= right) continue;
        right = end.x();
        corner.setY(end.y());
    }
    corner -= QPoint(margin, margin);
    // The corner belongs to the card, hence the 1: with a corner at x = 976 and a width of 300,
    // the card covers 677 to 976.
    card->setGeometry(QRect(corner - QPoint(size.width() - 1, size.height() - 1), size));
    card->raise();
}
