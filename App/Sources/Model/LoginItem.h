#pragma once

#include "Support/Observable.h"
#include "Support/WorkQueue.h"

// Whether the desktop starts the program when the user logs in.
class LoginItem : public Observable {
public:
    bool isOn() const { return on; }
    bool isPossible() const { return possible; }  // the program is installed
    void setOn(bool on);
    void refresh();  // it can also be changed in the desktop's settings

private:
    bool on = false;
    bool possible = false;
    WorkQueue queue{u"tallowmere.login"_s};
};
