#pragma once

#include <QByteArray>

// The same document, naming us as its only creator in place of the browser.
QByteArray signedDocument(const QByteArray& pdf);
