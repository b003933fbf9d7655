#include "hud/hud.h"

// PENDING: ctrlreg_SmoothPlayerHealth, and the countdown of the target's information
void hud_TickHealth() {}
