#pragma once

#include <QWebEnginePage>
#include <QWebEngineProfile>

// Stays where it began: nothing in a page leads to another one.
class StillPage : public QWebEnginePage {
    Q_OBJECT
public:
    using QWebEnginePage::QWebEnginePage;

private:
    bool acceptNavigationRequest(const QUrl&, NavigationType, bool) override;

    bool hasBegun = false;
};

// One page, from its text to the finished document. It can reach nothing but itself.
class PagePrinter : public QObject {
    Q_OBJECT
public:
    static constexpr char scheme[] = "report";

    explicit PagePrinter(const QByteArray& html);

    void start();

signals:
    void finished(const QByteArray& document);  // empty when it failed; standard error says why

private:
    void fail(const char* reason);
    void arrange();
    void print();

    QWebEngineProfile profile;  // off the record
    StillPage page;
};
