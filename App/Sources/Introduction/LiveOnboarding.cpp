#include "Introduction/LiveOnboarding.h"

#include <QEvent>
#include <QStackedWidget>

#include "Automation/DemoProduction.h"
#include "Design/Redraw.h"
#include "Introduction/OnboardingStep.h"
#include "Model/AppModel.h"
#include "Window/MainWindow.h"
#include "Window/ScrollPage.h"

namespace {
constexpr int margin = 24;
}

void showOnboardingStep(AppModel& model, int step) {
    const QList<OnboardingStep> steps = onboardingSteps();
    if (step < 0 || step >= steps.size()) return;
    model.onboarding.show(step);
    model.select(steps[step].section);
}

LiveOnboarding::LiveOnboarding(AppModel& model, MainWindow& window)
    : QObject(&window), model(model), window(window), card(new OnboardingCard) {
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
    window.pages()->installEventFilter(this);
    auto* redraw = new Redraw(card, [this] { draw(); });
    redraw->watch(model.onboarding);
    redraw->watch(model.projects);
}

bool LiveOnboarding::eventFilter(QObject* object, QEvent* event) {
    if (object == &window && event->type() == QEvent::Show && !ScreenshotDemo::isOn() &&
        !model.onboarding.isDone() && !model.onboarding.step())
        showOnboardingStep(model, 0);
    if (object == window.pages() && event->type() == QEvent::Resize) place();
    return false;
}

void LiveOnboarding::draw() {
    const auto& step = model.onboarding.step();
    if (step) card->display(*step, !model.context->projects->file().projects.isEmpty());
    card->setVisible(step.has_value());
    place();
}

void LiveOnboarding::place() {
    const bool isShown = !card->isHidden();
    const QRect area = window.pages()->rect().adjusted(0, 0, -margin, -margin);
    QSize size(card->width(), card->layout()->totalHeightForWidth(card->width()));
    card->setGeometry(QRect(area.bottomRight() - QPoint(size.width() - 1, size.height() - 1), size));
    card->raise();
    // What lies below the card can be scrolled clear of it.
    for (auto* page : window.pages()->findChildren<ScrollPage*>())
        page->setRoomBelow(isShown ? size.height() + margin : 0);
}
