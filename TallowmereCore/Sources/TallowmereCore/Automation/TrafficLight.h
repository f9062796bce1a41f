#pragma once

#include "Support/Record.h"

// The state of the whole queue, ordered by weight.
enum class TrafficLight { idle = 0, safe = 1, countdown = 2, running = 3, warning = 4, error = 5 };
RAW_NUMBERS(TrafficLight, idle, safe, countdown, running, warning, error)
