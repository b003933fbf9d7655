#include "hud/overlays/tips.h"

void (*mrclippy_TestSpy)(int event);

void mrclippy_OnEvent(int event) {
    if (mrclippy_TestSpy) mrclippy_TestSpy(event);
    // PENDING: the choice of a tip, and the box
}
