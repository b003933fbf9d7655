// Server screen: what the window of a server shows on which nobody plays, and the player panel over it. All text.
// Safe without a device.
#pragma once

void server_DrawScreen();   // a whole frame; draws anew five times a second at most
void server_TogglePlayerPanel();
