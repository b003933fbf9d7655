// Takeovers, the server's half: a spawn point changes its team when players of another stand in its area long enough.
// Owns the claims of the present second and the running captures. The server reports who stands where
// (takeover_Claim, takeover_AddOccupant) and calls takeover_Tick once a second. The clients' half is
// net/client/world/takeovers.h.
#pragma once
#include <vector>

struct DCB;

// A team is in an object's area this second.
struct TakeoverClaim {
    DCB* object = nullptr;
    int team = 0;
    DCB* claimer = nullptr;   // the player who came first
};

struct CaptureRecord {
    DCB* object = nullptr;
    int team = 0;                   // that takes it
    int progress = 0, target = 0;   // seconds, counted for each occupant
    DCB* claimer = nullptr;         // gets the credit; null: nobody
    std::vector<DCB*> occupants;    // seen this second
    int occupant_count = 1;         // of the last second, 1 to 32
};

void takeover_Reset();   // at server and mission start
void takeover_Free();

// The records that these return last until the next change.
TakeoverClaim* takeover_Claim(DCB* object, int team, DCB* claimer);   // null: an ordered point that nobody may take
void takeover_AddOccupant(const DCB* object, DCB* player);
CaptureRecord* takeover_CreateCapture(DCB* object, int team, int progress, int target, DCB* claimer);   // null: may not
void takeover_ClaimByPresence();   // both, for every living player who stands in the area of a "ChangeTeam" object
void takeover_Tick();

void takeover_RemoveClaims(const DCB* object);
void takeover_RemoveCapture(const DCB* object);
void takeover_ForgetObject(const DCB* object);   // it is being removed from the world
TakeoverClaim* takeover_FindClaim(const DCB* object, int team);
TakeoverClaim* takeover_FindOtherClaim(const DCB* object, int team);   // the first by another team
CaptureRecord* takeover_FindCapture(const DCB* object);
CaptureRecord* takeover_FindCaptureByClaimer(const DCB* claimer);
