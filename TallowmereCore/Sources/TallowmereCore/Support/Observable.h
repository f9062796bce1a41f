#pragma once

#include <QObject>

// The base of everything that screens watch. It lives on the main thread and announces any change with one
// signal; whoever listens reads the new state from the object.
class Observable : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

signals:
    void changed();
};
