// Error boxes: what the player must see before the program goes on or ends.
// Safe without a device.
#pragma once
#include <string_view>

// A "Program Error" box, then the program ends. Before there is a window, "EARLYERR.TXT" has the text too.
[[noreturn]] void main_FatalError(std::string_view text);
// OK goes on, Cancel ends the program. Caption "SOFTWARE WARNING" and text "NULL" when none is given.
void main_SoftwareWarning(const char* caption, const char* text);

// Before an early exit: the network's logs are written out, and the desktop is the player's again.
void main_CloseInHaste();
