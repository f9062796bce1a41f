#pragma once

#include "Support/JSON.h"

// Takes apart what our small programs write: lines of JSON, each with as many bytes behind it as its "bytes"
// say. Throws TMError when a line is none: a damaged file may have upset the program.
template <class Line>
class HelperLines {
public:
    // `take` gets each line with its bytes, and says whether more is wanted. False when nothing is.
    template <class Take>
    bool read(QByteArray& output, Take take) {
        while (true) {
            if (!line) {
                const qsizetype end = output.indexOf('\n');
                if (end < 0) return output.size() < longestLine;
                line = fromJSON<Line>(parseJSON(output.left(end)));
                output.remove(0, end + 1);
                const qint64 next = line->bytes.value_or(0);
                if (next < 0 || next > mostBytes) throw TMError::io(u"read an answer"_s, EMSGSIZE);
                output.reserve(next);
            }
            const qint64 size = line->bytes.value_or(0);
            if (output.size() < size) return true;
            const bool goOn = take(*line, output.constData(), size);
            output.remove(0, size);
            line.reset();
            if (!goOn) return false;
        }
    }

private:
    static constexpr qsizetype longestLine = 100'000'000;
    static constexpr qint64 mostBytes = 2'000'000'000;  // of the largest picture
    std::optional<Line> line;                           // whose bytes have not all come yet
};
