#pragma once

#include <exception>
#include <string>

#include "Support/LText.h"

// The error that the core throws.
class TMError : public std::exception {
public:
    enum class Kind { io, message, cancelled };

    static TMError io(const QString& operation, int errorNumber);
    static TMError message(const LText& text);
    static TMError cancelled();

    Kind kind() const { return kind_; }
    bool isCancelled() const { return kind_ == Kind::cancelled; }
    QString operation() const { return operation_; }  // io only
    int errorNumber() const { return errorNumber_; }  // io only; 0 otherwise

    const LText& text() const { return text_; }  // in both languages, whatever the kind

    // For people, in the interface language: "read: Input/output error (5)".
    QString description() const;
    const char* what() const noexcept override { return what_.c_str(); }

private:
    TMError(Kind kind, QString operation, int errorNumber, LText text);

    Kind kind_;
    QString operation_;
    int errorNumber_;
    LText text_;
    std::string what_;
};

// The description of any caught error, for people and for the log.
QString errorDescription(const std::exception& error);

// The error as a text in both languages.
LText errorText(const std::exception& error);

// What the system says to an error number: "Input/output error".
LText systemMessage(int errorNumber);
