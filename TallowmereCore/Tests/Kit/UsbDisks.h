#pragma once

#include <QStringList>
#include <memory>

// The cards of this test process as the system shows them in a card reader: images with exFAT. Those with a
// serial number are drives on USB. Other images of the process stay what they are, and whatever else the
// machine holds is hidden, so that a queue under test never touches the cards of other tests. What is done to
// the disks is real.
class UsbDisks {
public:
    UsbDisks();
    ~UsbDisks();
    UsbDisks(const UsbDisks&) = delete;
    UsbDisks& operator=(const UsbDisks&) = delete;

    // Mounting a card read-only fails from now on, or no longer.
    void refuseReadOnly(bool refuse);

    // From now on, disks are mounted and ejected without UDisks2, which all tests of the machine share: it
    // answers late when many disks come and go.
    void leaveOutService();

    // The cards that come now are in a camera, not here.
    void hideCards(bool hide);

private:
    class Layer;
    const std::shared_ptr<Layer> layer;
};
