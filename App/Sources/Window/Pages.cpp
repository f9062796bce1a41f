#include "Window/Page.h"

const QList<Page>& pages() {
    static const QList<Page> table = {};
    return table;
}
