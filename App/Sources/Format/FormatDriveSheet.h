#pragma once

#include "Design/Sheet.h"
#include "Workflow/DriveFormatter.h"

class FileSystemPicker;
class Label;
class QCheckBox;
class QGridLayout;
class QLineEdit;

// Shows what is lost when a drive is formatted, and asks whether that is meant. It opens while the drive is
// still being checked. Return never erases anything.
class FormatDriveSheet : public Sheet {
    Q_OBJECT
public:
    FormatDriveSheet(const VolumeInfo& volume, QWidget* window);

    void refuse(const QString& reason);  // this drive is never formatted
    void offer(const DriveFormatter::Plan& plan);
    void fail(const QString& reason);  // nothing was formatted; it can be tried again
    void reject() override;            // not while the drive is erased

    // As the file system takes it.
    static QString volumeName(const QString& typed, DriveFormat::FileSystem fileSystem);

signals:
    void eraseRequested(const DriveFormatter::Plan& plan);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void addRow(const QString& title, const QString& value);
    void addField(const QString& title, QWidget* field);
    void erase();
    void showErasing(bool isErasing);
    void refresh();

    const VolumeInfo volume;
    DriveFormatter::Plan plan;
    bool isErasing = false;
    QWidget* checking;
    QWidget* refusal;
    Label* reason;
    QWidget* form;
    QGridLayout* rows;
    QLineEdit* name;
    FileSystemPicker* fileSystem;
    QCheckBox* understood;
    Label* error;
    QWidget* formatting;
    Button* close;
    Button* format;
};
