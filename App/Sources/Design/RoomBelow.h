#pragma once

// A list that can be scrolled clear of what floats over its lower end.
class RoomBelow {
public:
    virtual void setRoomBelow(int height) = 0;

protected:
    ~RoomBelow() = default;
};
