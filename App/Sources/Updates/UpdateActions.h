#pragma once

#include <QWidget>

#include "Updates/UpdateOffer.h"

class Button;
class Label;

// What can be done about a newer version right now.
class UpdateActions : public QWidget {
    Q_OBJECT
public:
    UpdateActions();
    void display(const UpdateOffer& offer);

signals:
    void downloadRequested();
    void installRequested();
    void browserRequested();

private:
    Button* update;
    Button* install;
    Button* again;
    Button* inBrowser;
    QWidget* working;
    Label* failure;
};
