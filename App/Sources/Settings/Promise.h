#pragma once

#include <QWidget>

// Something that is always done for the user's safety, and can't be switched off.
class Promise : public QWidget {
    Q_OBJECT
public:
    Promise(const QString& title, const QString& explanation);
};
