#pragma once

#include "CardRows/CardRow.h"
#include "CardRows/DoneRow.h"
#include "Model/AppModel.h"

// The rows of cards, joined to the application. A page keeps them in lists:
//
//     WidgetList<CardRow, CardRowContent> cards{column, [&](const CardRowContent& card) {
//         return liveCardRow(model, model.controller.item(card.id));
//     }};

// The name of a card's project, when it is not the one that is open.
QString otherProject(const AppModel& model, const std::optional<QUuid>& project);

CardRowContent cardRow(const AppModel& model, const CardState& card);
DoneRowContent doneRow(const AppModel& model, const KnownCard& card);  // of one that was copied

// These do what the user asks. The row of a card in progress also follows its card by itself.
CardRow* liveCardRow(AppModel& model, const CardItemPtr& card);
CardRow* liveNotCopiedRow(AppModel& model, const QUuid& sight);
DoneRow* liveDoneRow(AppModel& model, const QUuid& record);
