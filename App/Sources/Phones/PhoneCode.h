#pragma once

#include <QUrl>
#include <QWidget>

class Spinner;

// A code that a phone's camera reads. Something turns in its place until there is one.
class PhoneCode : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QUrl scannedLink READ scannedLink)
public:
    PhoneCode();

    // A camera takes whichever code it sees: one that is covered can't be read.
    void display(const std::optional<QUrl>& link, bool isCovered = false);
    const std::optional<QUrl>& link() const { return shown; }
    QUrl scannedLink() const { return shown && !isCovered ? *shown : QUrl(); }  // what a camera sees

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Spinner* spinner;
    std::optional<QUrl> shown;
    bool isCovered = false;
};
