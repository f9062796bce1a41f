#pragma once

#include <QDialog>
#include <QPointer>

// A dialog that belongs to the window, which is dimmed meanwhile. Opened with open(), and gone when it is
// closed.
class SheetWindow : public QDialog {
    Q_OBJECT
public:
    SheetWindow(const QString& title, QWidget* window);

protected:
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void chooseFocus();
    void comeBack(Qt::WindowState state);

    QPointer<QWidget> shade;  // over the window
};
