/*
 * Holds the program's fixed names and the numbers set by the build, and finds helper programs. The
 * replacement folder lives in one static text, which helper() reads anew on every call.
 */
#include "Support/Program.h"

#include <QCoreApplication>

namespace {

QString& helperFolder() {
    // A static inside a function exists from its first use, whichever caller comes first.
    static QString folder;
    return folder;
}

}  // namespace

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

QString Program::helper(const QString& name) {
    const QString folder = helperFolder().isEmpty() ? QCoreApplication::applicationDirPath() : helperFolder();
    return folder + u'/' + name;
}

void Program::setHelperFolder(const QString& folder) {
    helperFolder() = folder;
}
