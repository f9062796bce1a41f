#pragma once

#include <QWidget>

// Asks where a file of the user's shall be saved, and writes it whole: a failure leaves an earlier one as it
// is.
struct SaveDialog {
    QString title;
    QString name;                                       // proposed
    QString filter;                                     // "Text (*.txt)"; none: all files
    std::function<QByteArray()> content;                // on another thread; may throw
    std::function<void(const QString& reason)> failed;  // on the main thread

    void open(QWidget* window) const;
};
