#include "Support/Observable.h"
