#pragma once

#include "Design/Label.h"

// The heading of a section, in capitals.
class SectionLabel : public Label {
    Q_OBJECT
public:
    explicit SectionLabel(const QString& text);
};
