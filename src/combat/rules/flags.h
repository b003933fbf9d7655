// The flags of "CTF", "FB" and "FM" as every machine moves them: on their carrier's back, or where they have left them.
// Who may take one, and what it is worth, the host decides: server/rules/places/flags.h.
#pragma once

struct DCB;

void flag_Move(DCB* flag);   // the motion "flag" of items.def
