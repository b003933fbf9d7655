// The flag games: "CTF", "FB" and "FM". Who touches a flag takes it, or brings their own one home; at their side's flag
// bay they score with it. A flag that lies about goes home by itself.
#pragma once

struct DCB;

void server_ListFlags();             // at mission start
void server_FlagTick();              // every frame
void server_ReturnFlag(DCB* flag);   // home, out of whose hands it may be in; everybody is told
