#pragma once

#include <QWidget>

#include "Automation/TallowmereContext.h"

// Stands in the window's place while the history is read. Nothing else exists by then: no card is called safe
// or started, and no drive is taken or erased.
class OpeningWindow : public QWidget {
    Q_OBJECT
public:
    OpeningWindow();

    // Opens the stores in the background, and shows the window if that takes a moment. Gives nothing when the
    // program is told to end meanwhile.
    static ContextPtr openStores();
};
