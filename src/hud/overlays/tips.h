// The tips box: a line of advice when the player first uses something.
// Safe without a device.
#pragma once

enum TipEvent {
    TIP_NIGHT_VISION_ON = 7,
    TIP_NIGHT_VISION_OFF = 8,
    TIP_BINOCULARS_ON = 9,
    TIP_BINOCULARS_OFF = 10,
    TIP_ELEVATION_ON = 11,
    TIP_ELEVATION_OFF = 12,
    TIP_DESIGNATOR_ON = 13,
    TIP_DESIGNATOR_OFF = 14,
    TIP_LASER_ON = 15,
    TIP_LASER_OFF = 16,
};

void mrclippy_OnEvent(int event);   // TipEvent

// PENDING: goes when tests can look at the box. Until then it is told every event.
extern void (*mrclippy_TestSpy)(int event);
