#pragma once

#include "Design/Card.h"
#include "Support/LText.h"

class Button;
class Label;
class Segments;
class StepDots;
class SymbolView;

// The card that floats over the pages and shows a newcomer around, step by step. It never takes the focus by
// itself: keys go to the page behind it.
class OnboardingCard : public Card {
    Q_OBJECT
public:
    OnboardingCard();

    // A step beyond the last one shows the last.
    void display(int step, bool hasProject);

signals:
    void stepRequested(int step);
    void closeRequested();
    void projectRequested();
    void languageChosen(ReportLanguage language);

private:
    QWidget* makeFooter();

    int step = 0;
    SymbolView* symbol;
    Label* title;
    Label* text;
    Segments* language;
    StepDots* dots;
    Button *back, *skip, *next, *go, *createProject;
};
