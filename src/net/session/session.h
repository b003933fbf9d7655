// The session: hosting, joining and leaving a game.
#pragma once

int net_GetConnectionId();   // of this program's client; 0 without a connection
