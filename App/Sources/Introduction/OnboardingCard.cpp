/*
 * Builds the introduction's floating card and shows one step of onboardingSteps() at a time. The
 * card never moves on by itself: its buttons and the language switch only emit signals, and
 * display() alone sets the step, the texts and which buttons are visible. The constructor creates
 * the widgets, those of makeFooter() included, before it calls display() for the first step.
 */
#include "Introduction/OnboardingCard.h"

#include <QGraphicsDropShadowEffect>
#include <QPainter>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Segments.h"
#include "Design/SymbolView.h"
#include "Introduction/OnboardingStep.h"

class StepDots : public QWidget {
public:
    // Each dot takes 10 pixels with its gap, and the last gap is cut off: 12 steps give 12 * 10 -
    // 4 = 116 pixels.
    StepDots() { setFixedSize(int(onboardingSteps().size()) * (size + gap) - gap, size); }
    void display(int step) {
        current = step;
        update();
    }

private:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        // The number of dots is read back from the width: at 116 pixels the twelfth dot starts at
        // 110, and a thirteenth at 120 falls outside. The widget must keep the size fixed in its
        // constructor.
        for (int step = 0; step * (size + gap) < width(); ++step) {
            painter.setBrush(QColor(step == current ? DS::accent : DS::lineStrong));
            painter.drawEllipse(step * (size + gap), 0, size, size);
        }
    }

    static constexpr int size = 6, gap = 4;
    int current = 0;
};

OnboardingCard::OnboardingCard() : Card({.fill = DS::bgElevated, .line = DS::accent.faded(0.5)}) {
    setFixedWidth(400);
    auto* shadow = new QGraphicsDropShadowEffect;
    shadow->setColor(QColor(0, 0, 0, 89));
    shadow->setBlurRadius(36);
    shadow->setOffset(0, 6);
    setGraphicsEffect(shadow);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(16, 16, 16, 16);
    column->setSpacing(12);
    auto* header = new QHBoxLayout;
    header->setSpacing(8);
    header->addWidget(symbol = new SymbolView(20, Symbol::hello, DS::accent));
    header->addWidget(title = new Label(DS::title2, DS::textPrimary));
    header->addStretch();
    auto* close = new Button({}, Button::Kind::quiet, Symbol::close,
                             ui(u"Einführung schließen"_s, u"Close introduction"_s));
    connect(close, &QPushButton::clicked, this, &OnboardingCard::closeRequested);
    header->addWidget(close);
    column->addLayout(header);
    column->addWidget(text = new Label(DS::body, DS::textSecondary, Label::Fit::wrapped));

    language = new Segments({u"Deutsch"_s, u"English"_s});
    language->setToolTip(ui(u"Sprache der Oberfläche"_s, u"Interface language"_s));
    language->setAccessibleName(ui(u"Sprache"_s, u"Language"_s));
    // Position 0 is German and 1 is English; display() relies on the same order when it passes a
    // comparison as the position.
    connect(language, &Segments::changed, this, [this](int chosen) {
        emit languageChosen(chosen == 1 ? ReportLanguage::en : ReportLanguage::de);
    });
    column->addWidget(language, 0, Qt::AlignLeft);
    column->addWidget(makeFooter());
    // Focus by click becomes focus by Tab only, so a click on the card leaves the keyboard with
    // the page. This must come after the children were added, because findChildren() sees only
    // what exists by then.
    for (QWidget* widget : findChildren<QWidget*>())
        if (widget->focusPolicy() & Qt::ClickFocus) widget->setFocusPolicy(Qt::TabFocus);
    display(0, false);
}

QWidget* OnboardingCard::makeFooter() {
    auto* footer = new QWidget;
    auto* row = rowIn(footer, 8);
    row->addWidget(dots = new StepDots);
    row->addStretch();
    const auto add = [&](const QString& name, Button::Kind kind, auto action) {
        auto* button = new Button(name, kind);
        connect(button, &QPushButton::clicked, this, action);
        row->addWidget(button);
        return button;
    };
    using Kind = Button::Kind;
    back = add(ui(u"Zurück"_s, u"Back"_s), Kind::plain, [this] { emit stepRequested(step - 1); });
    skip = add(ui(u"Überspringen"_s, u"Skip"_s), Kind::plain, [this] { emit closeRequested(); });
    next = add(ui(u"Weiter"_s, u"Next"_s), Kind::prominent, [this] { emit stepRequested(step + 1); });
    go = add(ui(u"Los geht's"_s, u"Let's go"_s), Kind::prominent, [this] { emit closeRequested(); });
    createProject = add(ui(u"Projekt anlegen"_s, u"Create project"_s), Kind::prominent,
                        [this] { emit projectRequested(); });
    return footer;
}

// Clamps the wanted step, so 12 shows step 11 and -1 shows step 0; this needs a list that is not
// empty. Back and Next count from the step stored here.
void OnboardingCard::display(int wanted, bool hasProject) {
    const QList<OnboardingStep> steps = onboardingSteps();
    const int last = int(steps.size()) - 1;
    step = std::clamp(wanted, 0, last);
    symbol->display(steps[step].symbol, DS::accent);
    title->display(steps[step].title);
    text->display(steps[step].text);
    dots->display(step);
    language->setVisible(step == 0);
    language->choose(uiLanguage() == ReportLanguage::en);  // the settings change it too
    // Step 0 has Skip and Next, the middle ones Back and Next, the last one Back and either Let's
    // go or Create project, depending on hasProject.
    back->setVisible(step > 0);
    skip->setVisible(step == 0);
    next->setVisible(step < last);
    go->setVisible(step == last && hasProject);
    createProject->setVisible(step == last && !hasProject);
}
