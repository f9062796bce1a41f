#pragma once

#include "Projects/EditorSection.h"
#include "Projects/ValuePicker.h"
#include "Proxies/ProxyMaker.h"

class Button;
class Label;
class Switch;

// Whether small copies of the clips are made, how, and where they go.
class ProxySection : public EditorSection {
    Q_OBJECT
public:
    ProxySection();
    void display(const ProjectEditorState& state) override;

private:
    void chooseLUT();

    Switch* isOn;
    QList<QWidget*> details;  // only shown while it is on
    Label* lut;
    Button* removeLUT;
    ValuePicker<ProxyMaker::Size>* size;
    ValuePicker<bool>* place;
};
