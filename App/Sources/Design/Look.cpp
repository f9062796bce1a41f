#include "Design/Look.h"

#include <QLibraryInfo>
#include <QLocale>
#include <QToolTip>
#include <QTranslator>

#include "Design/Appearance.h"
#include "Design/DS.h"
#include "Design/DoubleClicks.h"
#include "Design/Style.h"
#include "Design/UiTexts.h"
#include "Support/ReportLanguage.h"

void Look::apply() {
    QApplication::setWindowIcon(QIcon(u":/vasterline.svg"_s));
    QGuiApplication::setDesktopFileName(u"vasterline"_s);
    QApplication::setStyle(new Style);
    DoubleClicks::keepToOneButton();
    QApplication::setFont(DS::body);
    QToolTip::setFont(DS::caption);
    Appearances::choose(Appearances::preferred());
    applyLanguage();
}

void Look::applyLanguage() {
    // Numbers and Qt's own menus and dialogs speak the interface language too.
    const bool isGerman = uiLanguage() == ReportLanguage::de;
    const QLocale locale(isGerman ? u"de_DE"_s : u"en_GB"_s);
    if (QLocale().language() != locale.language()) QLocale::setDefault(locale);
    static QTranslator german;
    // At the start, also for others: reading the file would hold up the window.
    static const bool isThere =
        german.load(u"qtbase_de"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath));
    QCoreApplication::removeTranslator(&german);
    if (isGerman && isThere) QCoreApplication::installTranslator(&german);
    UiTexts::translate();
}
