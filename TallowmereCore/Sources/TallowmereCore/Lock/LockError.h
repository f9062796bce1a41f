#pragma once

#include <exception>
#include <string>

#include "Support/LText.h"

namespace CardLock {

// Why a card was not locked or unlocked.
class LockError : public std::exception {
public:
    enum class Kind {
        notAllowed,    // the card is not backed up well enough, or is another one
        layout,        // the card's partition table is not one that can be locked, or not the locked one
        io,            // the card, its reader or the saved sectors failed
        verifyFailed,  // the card was written to, and then something was wrong
    };

    LockError(Kind kind, const LText& text);
    static LockError notAllowed(const QList<LText>& reasons);
    // `restored`: the card has its old sectors again.
    static LockError verifyFailed(const LText& text, bool restored);

    Kind kind() const { return kind_; }
    bool isRestored() const { return restored; }  // verifyFailed only
    const LText& message() const { return text; }
    const char* what() const noexcept override { return what_.c_str(); }

private:
    Kind kind_;
    bool restored = false;
    LText text;
    std::string what_;
};

}  // namespace CardLock
