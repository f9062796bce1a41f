/*
 * Separates the computing of the proxy status from its display: a plain function makes a
 * comparable value, and the widget shows that value as a whole and reports back only the wish to
 * stop.
 */
#pragma once

#include <QWidget>

#include <optional>

class Button;
class Label;
class Spinner;

// What the proxies are doing. Nothing while they rest without errors.
struct ProxyStatus {
    bool isBusy = false;
    QString text;
    QString errors;
    QString errorList;
    bool operator==(const ProxyStatus&) const = default;
};
ProxyStatus proxyStatus(int finished, int waiting, const std::optional<QString>& current,
                        const QStringList& errors);

class ProxyStatusLine : public QWidget {
    Q_OBJECT
public:
    ProxyStatusLine();
    void display(const ProxyStatus& status);

signals:
    void stopRequested();

private:
    Spinner* spinner;
    Label* text;
    Label* errors;
    Button* stop;
};
