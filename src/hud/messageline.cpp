#include "hud/messageline.h"

void hud_SetMessageLine(std::string_view) {
    // PENDING: the text and its tick are kept, and drawn
}
