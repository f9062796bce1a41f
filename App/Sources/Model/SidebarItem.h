#pragma once

#include "Support/Record.h"

// The screens of the main window, in the order of the sidebar.
enum class SidebarItem { today, projects, history, drives, dayClose, media };
RAW_VALUES(SidebarItem, today, projects, history, drives, dayClose, media)
