/*
 * Paints paths one below the other at a fixed line height, so a repaint draws just the rows that
 * the exposed rectangle touches, while the base class gets the same paths as one text.
 */
#include "Drives/PassedFolders.h"

#include <QPaintEvent>

#include "Design/Paint.h"
#include "Design/Symbol.h"

namespace {
constexpr int line = 24, symbol = 14, textLeft = symbol + 8;
}  // namespace

PassedFolders::PassedFolders() {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void PassedFolders::display(const QStringList& next) {
    paths = next;
    setText(paths.join(u'\n'));
    setVisible(!paths.isEmpty());
}

QSize PassedFolders::sizeHint() const {
    return {640, int(paths.size()) * line};
}

void PassedFolders::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    painter.setFont(DS::body);
    const QFontMetricsF metrics{QFont(DS::body)};
    // At 24 a line, a rectangle from 50 to 100 paints rows 2 to 4. An empty list gives -1 here, so
    // nothing is drawn.
    const int last = std::min(int(paths.size()) - 1, event->rect().bottom() / line);
    for (int index = event->rect().top() / line; index <= last; ++index) {
        const QRectF row(0, index * line, width(), line);
        Symbol(Symbol::safe).paint(painter, {0, row.center().y() - symbol / 2.0, symbol, symbol}, DS::safe);
        painter.setPen(DS::safe);
        painter.drawText(QPointF(textLeft, Paint::baseline(row, metrics)),
                         metrics.elidedText(paths[index], Qt::ElideLeft, width() - textLeft));
    }
}
