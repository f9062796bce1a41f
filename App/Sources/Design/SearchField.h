#pragma once

#include <QLineEdit>

// The field that searches a page. Ctrl+F leads there, Escape empties it.
class SearchField : public QLineEdit {
    Q_OBJECT
public:
    SearchField();
    void setPrompt(const QString& prompt);  // none: the usual word

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QAction* clearing;
};
