#pragma once

#include <functional>

#include "Design/Symbol.h"
#include "Model/SidebarItem.h"
#include "Support/LText.h"

class QWidget;

// One screen, as the main window knows it. It is made when it is first chosen, and stays.
struct Page {
    SidebarItem item;
    LText title;
    Symbol symbol;
    std::function<QWidget*()> make;
};
