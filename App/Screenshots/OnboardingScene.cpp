// Every step of the introduction.
#include <QVBoxLayout>

#include "Introduction/OnboardingCard.h"
#include "Scene.h"

namespace {

// Puts an OnboardingCard for the given step on a plain page with a margin of 24 on each side.
// Steps 0 to 11 each get a scene 448 wide, and the last scene shows step 11 once more, this time
// with a project.
QWidget* card(int step, bool hasProject = false) {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(24, 24, 24, 24);
    auto* card = new OnboardingCard;
    card->display(step, hasProject);
    column->addWidget(card);
    return page;
}

// Each lambda fixes its own step, so a new step needs a line here.
const Scene scenes[] = {
    {u"introduction-0"_s, [] { return card(0); }, {448}},
    {u"introduction-1"_s, [] { return card(1); }, {448}},
    {u"introduction-2"_s, [] { return card(2); }, {448}},
    {u"introduction-3"_s, [] { return card(3); }, {448}},
    {u"introduction-4"_s, [] { return card(4); }, {448}},
    {u"introduction-5"_s, [] { return card(5); }, {448}},
    {u"introduction-6"_s, [] { return card(6); }, {448}},
    {u"introduction-7"_s, [] { return card(7); }, {448}},
    {u"introduction-8"_s, [] { return card(8); }, {448}},
    {u"introduction-9"_s, [] { return card(9); }, {448}},
    {u"introduction-10"_s, [] { return card(10); }, {448}},
    {u"introduction-11"_s, [] { return card(11); }, {448}},
    {u"introduction-end"_s, [] { return card(11, true); }, {448}},
};

}  // namespace
