/*
 * Loads and saves the history without handling the list of cards as one piece. On load, split cuts
 * the cards out of the text, the small rest is parsed alone, and several threads parse the cards.
 * Record and text of each card then stay in encoded, by place. A save compares the new cards with
 * those records, encodes the places that differ, and sets all texts between the two halves of the
 * frame.
 */
#include "History/HistoryFile.h"

#include "Files/JSONStore.h"

namespace {

// From {"version":1,"cards":[{"a":1},{"a":2}]} comes the frame {"version":1,"cards":[]} and the
// cards {"a":1} and {"a":2}.
struct Split {
    QByteArray frame;         // the document with an empty list of cards
    QList<QByteArray> cards;  // the text of each
};

// Finds the list of cards and its elements without parsing them. Nothing when the text does not look as
// expected; then the ordinary reader says what is wrong with it.
std::optional<Split> split(const QByteArray& text) {
    Split result;
    int depth = 0;
    // separated says that a card may begin now. It starts as true because the first card has no
    // comma before it.
    bool inString = false, separated = true;
    qsizetype stringStart = 0, elementStart = 0, listStart = -1, listEnd = -1;
    QByteArrayView lastString;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (inString) {
            // The character after a backslash is skipped, so an escaped quote does not end the
            // string. Brackets inside strings never reach the depth count.
            if (c == '\\')
                ++i;
            else if (c == '"') {
                inString = false;
                if (depth == 1) lastString = QByteArrayView(text).sliced(stringStart, i - stringStart);
            }
            continue;
        }
        const bool between = depth == 2 && listStart >= 0 && listEnd < 0;  // two cards
        switch (c) {
            case ' ':
            case '\n':
            case '\r':
            case '\t':
                break;
            case '{':
            case '[':
                if (between) {
                    if (c != '{' || !separated) return std::nullopt;
                    elementStart = i;
                } else if (depth == 1 && lastString == "cards") {
                    if (c != '[' || listStart >= 0) return std::nullopt;
                    listStart = i + 1;
                }
                ++depth;
                break;
            case '}':
            case ']':
                --depth;
                if (depth == 2 && listStart >= 0 && listEnd < 0) {
                    result.cards << text.sliced(elementStart, i + 1 - elementStart);
                    separated = false;
                } else if (depth == 1 && listStart >= 0 && listEnd < 0) {
                    // A comma with no card after it gives nothing. An empty list passes: separated
                    // is still true, but no card was found.
                    if (separated && !result.cards.isEmpty()) return std::nullopt;
                    listEnd = i;
                }
                break;
            case ',':
                if (between) {
                    if (separated) return std::nullopt;
                    separated = true;
                }
                break;
            default:
                if (between) return std::nullopt;
                if (c == '"') {
                    inString = true;
                    stringStart = i + 1;
                }
        }
    }
    if (listEnd < 0) return std::nullopt;
    result.frame = text.left(listStart) + text.mid(listEnd);
    return result;
}

}  // namespace

HistoryData HistoryFile::read(const QByteArray& text) {
    const auto parts = split(text);
    if (!parts) return fromJSON<HistoryData>(parseJSON(text));

    auto data = fromJSON<HistoryData>(parseJSON(parts->frame));
    std::vector<EncodedCard> cards(size_t(parts->cards.size()));
    std::atomic<size_t> next = 0;
    std::atomic<bool> failed = false;
    const auto work = [&] {
        // The shared counter gives every index to one thread only, so the threads fill different
        // elements and need no lock.
        for (size_t i = next++; i < cards.size() && !failed; i = next++) {
            try {
                cards[i].text = parts->cards[qsizetype(i)];
                cards[i].record = fromJSON<CardRecord>(parseJSON(cards[i].text));
            } catch (const std::exception&) {
                // An exception that left a helper thread would end the process. So only this flag
                // gets out, and the others stop before their next card.
                failed = true;
            }
        }
    };
    std::vector<std::thread> helpers;
    // Counts from 1 because the calling thread works too: 8 hardware threads and 3 cards make 2
    // helpers. If the number of threads is unknown (0), there are none.
    for (unsigned i = 1; i < std::thread::hardware_concurrency() && i < cards.size(); ++i)
        helpers.emplace_back(work);
    work();
    for (std::thread& helper : helpers) helper.join();
    if (failed) return fromJSON<HistoryData>(parseJSON(text));  // throws, and names the place

    // Set only once every card has been parsed, so a read that throws leaves the earlier texts in
    // place.
    encoded = QList<EncodedCard>(cards.begin(), cards.end());
    for (const EncodedCard& card : std::as_const(encoded)) data.cards << card.record;
    return data;
}

HistoryData HistoryFile::load() {
    HistoryData data;
    JSONStore::Details::load(path, [&](const QByteArray& text) { data = read(text); });
    return data;
}

void HistoryFile::save(const HistoryData& data) {
    encoded.resize(data.cards.size());
    for (qsizetype i = 0; i < data.cards.size(); ++i) {
        // Cards are matched by place: if A is removed from A, B, C, then B and C are encoded
        // again. An empty text marks a place that resize has just added.
        EncodedCard& known = encoded[i];
        // Unchanged records share their lists and maps with the encoded ones, so comparing them is quick.
        if (!known.text.isEmpty() && known.record == data.cards[i]) continue;
        known = {data.cards[i], jsonText(toJSON(data.cards[i])).replace('\n', "\n    ")};
    }

    HistoryData rest = data;
    rest.cards.clear();
    const QByteArray frame = jsonText(toJSON(rest));
    // No text inside the document can hold a line feed, so this is the list itself.
    const QByteArray list = "\n  \"cards\": [";
    const qsizetype at = frame.indexOf(list) + list.size();
    QList<QByteArray> pieces{frame.left(at)};
    for (const EncodedCard& card : std::as_const(encoded))
        pieces << (pieces.size() == 1 ? QByteArray("\n    ") : QByteArray(",\n    ")) << card.text;
    if (!encoded.isEmpty()) pieces << "\n  ";
    pieces << frame.mid(at);
    JSONStore::saveText(pieces, path);
}
