#pragma once

#include <QByteArray>
#include <QStringList>

// Runs a tool that a test needs and gives its output. Throws std::runtime_error with the tool's own words
// when it fails or takes longer than a minute.
QByteArray runTool(const QString& program, const QStringList& arguments);
