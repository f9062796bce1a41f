#include "Support/Program.h"

// The build defines the numbers for this file only.
QString Program::identifier() {
    return u"vasterline"_s;
}

QString Program::name() {
    return u"Vasterline"_s;
}

QString Program::version() {
    return u"" VASTERLINE_VERSION ""_s;
}

QString Program::build() {
    return u"" VASTERLINE_BUILD ""_s;
}
