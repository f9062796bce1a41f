/*
 * Orders the tree with one sort and one pass over a stack. The sort puts a folder directly before
 * its contents; the pass keeps folders on `open` and emits each once the next item no longer lies
 * below it, hence after its contents. The size of the stack is the depth.
 */
#include "MHL/MHLTree.h"

#include <QSet>

#include "Support/Paths.h"

namespace {

// Sorts folder by folder: what lies in "A" comes before "A!" although "!" is less than "/".
QByteArray keyOf(const QString& path) {
    return path.toUtf8().replace('/', '\0');
}

struct Item {
    QByteArray key;
    MHLTreeEntry entry;
};

// The separator check keeps "AB" from counting as below "A".
bool isBelow(const Item& item, const Item& folder) {
    return item.key.size() > folder.key.size() && item.key.startsWith(folder.key) &&
           item.key[folder.key.size()] == '\0';
}

}  // namespace

std::vector<MHLTreeEntry> mhlTree(const QStringList& files, const QStringList& folders) {
    QSet<QString> known(folders.begin(), folders.end());
    QSet<QString> above;  // files, so that every folder on the way up is known too
    // The walk may stop at a folder in `above`, because its parents are in there too; a folder
    // that is merely listed gives no such promise.
    for (const QString& file : files)
        for (QString folder = Paths::parent(file); !folder.isEmpty() && !above.contains(folder);
             folder = Paths::parent(folder))
            above.insert(folder);
    known.unite(above);
    known.remove(QString());

    std::vector<Item> items;
    items.reserve(size_t(files.size() + known.size()));
    for (qsizetype i = 0; i < files.size(); ++i) items.push_back({keyOf(files[i]), {files[i], i}});
    for (const QString& folder : known) items.push_back({keyOf(folder), {folder}});
    std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) { return a.key < b.key; });

    std::vector<MHLTreeEntry> tree;
    tree.reserve(items.size());
    std::vector<Item> open;
    const auto leave = [&] {
        tree.push_back(std::move(open.back().entry));
        open.pop_back();
    };
    for (Item& item : items) {
        while (!open.empty() && !isBelow(item, open.back())) leave();
        item.entry.depth = qsizetype(open.size());
        const QString parent = open.empty() ? QString() : open.back().entry.path;
        // With "A/B" listed but "A" unknown, the stack is empty and "A" differs from the empty
        // parent, so "A/B" is dropped.
        if (Paths::parent(item.entry.path) != parent) continue;
        if (item.entry.isFolder())
            open.push_back(std::move(item));
        else
            tree.push_back(std::move(item.entry));
    }
    while (!open.empty()) leave();
    return tree;
}
