#pragma once

#include "Projects/ValuePicker.h"
#include "Support/DriveFormat.h"

// Lets the user choose how a drive is formatted. What can't be made on this computer is greyed.
class FileSystemPicker : public ValuePicker<DriveFormat::FileSystem> {
public:
    explicit FileSystemPicker(const QString& apfs);  // what APFS is called here
};
