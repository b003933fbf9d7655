// A person on the wire: what the server tells about everybody, and what a client tells about its own player. The
// server takes from him where he is, what he does and holds, and whom he watches; never health, side or death.
#pragma once

struct NetSyncRecord;

int person_NetSync(NetSyncRecord* record);   // the net_sync of the classes of people
