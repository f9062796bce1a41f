#pragma once

#include <cstring>

#include "Support/JSON.h"

// Takes apart what our small programs write: lines of JSON, each with as many bytes behind it as its "bytes"
// say. Throws TMError when a line is none: a damaged file may have upset the program.
template <class Line>
class HelperLines {
public:
    // `take` gets each line with its bytes, which are aligned for any number, and says whether more is
    // wanted. False when nothing is.
    template <class Take>
    bool read(QByteArray& output, Take take) {
        while (true) {
            if (!line) {
                const qsizetype end = output.indexOf('\n');
                if (end < 0) return output.size() < longestLine;
                line = fromJSON<Line>(parseJSON(output.left(end)));
                removeStart(output, end + 1);
                const qint64 next = line->bytes.value_or(0);
                if (next < 0 || next > mostBytes) throw TMError::io(u"read an answer"_s, EMSGSIZE);
                output.reserve(next + following);
            }
            const qint64 size = line->bytes.value_or(0);
            if (output.size() < size) return true;
            const bool goOn = take(*line, output.constData(), size);
            removeStart(output, size);
            line.reset();
            if (!goOn) return false;
        }
    }

private:
    // What is left begins the buffer again. QByteArray::remove would leave a gap before it, and need new
    // memory for each answer, which costs more than decoding the sound does.
    static void removeStart(QByteArray& bytes, qsizetype size) {
        const qsizetype rest = bytes.size() - size;
        char* const start = bytes.data();
        std::memmove(start, start + size, size_t(rest));
        bytes.truncate(rest);
    }

    static constexpr qsizetype longestLine = 100'000'000;
    static constexpr qint64 following = 1 << 17;        // what comes with the last bytes has room as well
    static constexpr qint64 mostBytes = 2'000'000'000;  // of the largest picture
    std::optional<Line> line;                           // whose bytes have not all come yet
};
