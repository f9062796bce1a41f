#pragma once

#include <functional>

#include "Support/Issue.h"

// The application's files whose last save failed: their newest content exists in memory only. Screens show
// them until a later save succeeds. Any thread.
namespace SaveProblems {

void report(const QString& path, const std::exception& error);  // also writes it to the log
void clear(const QString& path);                                // the file was saved

QList<Issue> all();   // by path
bool concernCards();  // what is known of the cards is not stored

LText reason(const std::exception& error, const QString& path);  // why a file was not saved, for people

// Called on the main thread whenever the list has changed. From then on, the preferences count too.
void setObserver(std::function<void()> observer);

}  // namespace SaveProblems
