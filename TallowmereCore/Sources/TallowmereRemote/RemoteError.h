#pragma once

#include <QString>
#include <exception>
#include <string>

// Refuses what a phone asked for. The text is shown to the phone's user as it is, so it is already in the
// interface language (RL).
class RemoteError : public std::exception {
public:
    enum class Kind {
        notFound,  // the identifier names no card, job, root or file
        rejected,  // understood, but not possible now
        invalid,   // the content is not acceptable
    };

    static RemoteError notFound(const QString& text) { return {Kind::notFound, text}; }
    static RemoteError rejected(const QString& text) { return {Kind::rejected, text}; }
    static RemoteError invalid(const QString& text) { return {Kind::invalid, text}; }

    Kind kind() const { return kind_; }
    const QString& text() const { return text_; }
    const char* what() const noexcept override { return what_.c_str(); }

    bool operator==(const RemoteError& other) const { return kind_ == other.kind_ && text_ == other.text_; }

private:
    RemoteError(Kind kind, const QString& text) : kind_(kind), text_(text), what_(text.toStdString()) {}

    Kind kind_;
    QString text_;
    std::string what_;
};
