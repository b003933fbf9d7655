// A person on the wire: what the server tells about everybody, and what a client tells about its own player. The
// server takes from them where they are, what they do and hold, and whom they watch; never health, side or death.
#pragma once

struct NetSyncRecord;

int person_NetSync(NetSyncRecord* record);   // the net_sync of the classes of people
