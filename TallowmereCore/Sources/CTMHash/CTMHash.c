#include "CTMHash.h"
typedef int ctm_nothing;
