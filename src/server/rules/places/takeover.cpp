#include "server/rules/places/takeover.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/role.h"
#include "server/life/notices.h"
#include "server/rules/places/zones.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

static constexpr int OCCUPANTS_MOST = 32;

static struct TakeoverManager {
    std::vector<TakeoverClaim> claims;   // both in the order of their coming
    std::vector<CaptureRecord> captures;
} manager;

void takeover_Reset() { manager = {}; }
void takeover_Free() { manager = {}; }

// Finding and removing

template <class Record, class Test> static Record* First(std::vector<Record>& records, Test test) {
    auto found = std::ranges::find_if(records, test);
    return found == records.end() ? nullptr : &*found;
}

TakeoverClaim* takeover_FindClaim(const DCB* object, int team) {
    return First(manager.claims, [=](const TakeoverClaim& c) { return c.object == object && c.team == team; });
}

TakeoverClaim* takeover_FindOtherClaim(const DCB* object, int team) {
    return First(manager.claims, [=](const TakeoverClaim& c) { return c.object == object && c.team != team; });
}

CaptureRecord* takeover_FindCapture(const DCB* object) {
    return First(manager.captures, [=](const CaptureRecord& c) { return c.object == object; });
}

CaptureRecord* takeover_FindCaptureByClaimer(const DCB* claimer) {
    return First(manager.captures, [=](const CaptureRecord& c) { return c.claimer == claimer; });
}

void takeover_RemoveClaims(const DCB* object) {
    std::erase_if(manager.claims, [=](const TakeoverClaim& c) { return c.object == object; });
}

void takeover_RemoveCapture(const DCB* object) {
    std::erase_if(manager.captures, [=](const CaptureRecord& c) { return c.object == object; });
}

void takeover_ForgetObject(const DCB* object) {
    takeover_RemoveClaims(object);
    takeover_RemoveCapture(object);
    for (TakeoverClaim& claim : manager.claims)
        if (claim.claimer == object) claim.claimer = nullptr;
    while (CaptureRecord* capture = takeover_FindCaptureByClaimer(object)) capture->claimer = nullptr;
    for (CaptureRecord& capture : manager.captures) std::erase(capture.occupants, object);
}

// What the server reports

TakeoverClaim* takeover_Claim(DCB* object, int team, DCB* claimer) {
    ASSERT(game_Role.host);
    if (object->zone && !server_Zones.CanTakeZone(1, object) && !server_Zones.CanTakeZone(2, object)) return nullptr;
    TakeoverClaim* claim = takeover_FindClaim(object, team);
    if (!claim) return &manager.claims.emplace_back(TakeoverClaim{object, team, claimer});
    if (claim->claimer && claimer && claim->claimer->team != claimer->team) {
        takeover_RemoveCapture(object);
        claim->claimer = claimer;
    }
    return claim;
}

void takeover_AddOccupant(const DCB* object, DCB* player) {
    CaptureRecord* capture = takeover_FindCapture(object);
    if (!capture || player->flags & DCB_DEAD || capture->occupants.size() >= OCCUPANTS_MOST) return;
    if (!std::ranges::count(capture->occupants, player)) capture->occupants.push_back(player);
}

CaptureRecord* takeover_CreateCapture(DCB* object, int team, int progress, int target, DCB* claimer) {
    ASSERT(game_Role.host);
    if (!server_Zones.CanTakeZone(team, object)) return nullptr;
    return &manager.captures.emplace_back(CaptureRecord{object, team, progress, target, claimer});
}

// An ordered point falls only when its attackers have worn its strength down.
static void ClaimByPresence(DCB& point) {
    if (!point.item || !(point.item->attrib & ITEM_CHANGE_TEAM) || (point.flags & (DCB_HIDDEN | DCB_DEAD))) return;
    if (point.zone && point.spawn_active > 0) return;
    for (ServerPlayerSlot& slot : server_Slots()) {
        DCB* player = slot.IsInGame() ? slot.player : nullptr;
        bool plays = player && player->team && !(player->flags & (DCB_HIDDEN | DCB_DEAD));
        if (!plays || !server_IsInsideZone(&point, player)) continue;
        if (player->team != point.team && !server_Zones.CanTakeZone(player->team, &point)) continue;
        takeover_Claim(&point, player->team, player);
        takeover_AddOccupant(&point, player);
    }
}

void takeover_ClaimByPresence() {
    std::ranges::for_each(dcb_Static(), ClaimByPresence);
    std::ranges::for_each(dcb_Moving(), ClaimByPresence);
}

// Running captures

static int TakeoverSeconds() { return game_Match.teamchange_time; }

static void CountOccupants(CaptureRecord* capture) {
    auto count = static_cast<int>(capture->occupants.size());
    capture->occupants.clear();
    if (count == capture->occupant_count) return;
    capture->occupant_count = std::max(count, 1);
    server_SendTakeoverRate(capture->object, capture->occupant_count);
}

static void SendProgress(const CaptureRecord& c, int ownerTeam) {
    server_SendTakeoverProgress(c.object, ownerTeam, c.team, c.progress, c.target, c.occupant_count);
}

// Another team is there: the capture starts over as theirs. Its claims stay for SettleClaim.
static void Contest(CaptureRecord* capture, int team) {
    capture->team = team;
    capture->progress = 0;
    capture->target = TakeoverSeconds();
    server_SendTakeoverProgress(capture->object, capture->object->team, team, /*progress=*/0, /*target=*/0,
                                capture->occupant_count);
}

// A contested capture still names the player who began it for the other team.
static DCB* WhoEarnedIt(const CaptureRecord& capture) {
    if (capture.claimer && capture.claimer->team == capture.team) return capture.claimer;
    const TakeoverClaim* present = takeover_FindClaim(capture.object, capture.team);
    return present ? present->claimer : nullptr;
}

static void Complete(DCB* object, int team, DCB* claimer) {
    server_SetPlayerTeam(object, team);
    if (claimer) server_ScoreZoneEvent(object, claimer);
    spawnq_SetTeam(object);
    server_AnnounceTakeoverDone(object, claimer);
    takeover_RemoveCapture(object);
}

// True: it is complete, and its record is gone.
static bool Advance(CaptureRecord* capture) {
    DCB* object = capture->object;
    if (const TakeoverClaim* other = takeover_FindOtherClaim(object, capture->team)) {
        Contest(capture, other->team);
        return false;
    }
    capture->progress += capture->occupant_count;
    SendProgress(*capture, object->team);
    bool complete = capture->progress >= capture->target;
    if (complete) Complete(object, capture->team, WhoEarnedIt(*capture));
    takeover_RemoveClaims(object);
    return complete;
}

// New claims

static void TakeAtOnce(const TakeoverClaim& claim) {
    DCB* object = claim.object;
    if (object->team) server_SetPlayerTeam(object, 0);
    server_SetPlayerTeam(object, claim.team);
    if (claim.claimer) server_ScoreZoneEvent(object, claim.claimer);
    object->spawn_active = 0;
    server_AnnounceTakeoverDone(object, claim.claimer);
    spawnq_SetTeam(object);
}

static void BeginCapture(const TakeoverClaim& claim) {
    DCB* object = claim.object;
    int ownerTeam = object->team;
    if (ownerTeam) {
        server_SetPlayerTeam(object, 0);
        spawnq_SetTeam(object);
    }
    if (claim.claimer) server_ScoreZoneEvent(object, claim.claimer);
    CaptureRecord* capture = takeover_FindCapture(object);
    if (capture && capture->claimer == claim.claimer) return;
    if (!capture) capture = takeover_CreateCapture(object, claim.team, 0, TakeoverSeconds(), claim.claimer);
    if (!capture) return;
    capture->claimer = claim.claimer;
    capture->progress = 0;
    capture->target = TakeoverSeconds();
    SendProgress(*capture, ownerTeam);
    server_AnnounceTakeoverStart(object, claim.team, claim.claimer);
}

// Nothing happens while the owners are there, or two teams attack at once.
static void SettleClaim(TakeoverClaim claim) {
    DCB* object = claim.object;
    bool uncontested = claim.team != object->team && !takeover_FindOtherClaim(object, claim.team);
    takeover_RemoveClaims(object);
    if (!uncontested) return;
    if (object->zone || TakeoverSeconds() < 1)
        TakeAtOnce(claim);
    else
        BeginCapture(claim);
}

void takeover_Tick() {
    for (CaptureRecord& capture : manager.captures) CountOccupants(&capture);
    for (size_t i = 0; i < manager.captures.size();)
        if (!Advance(&manager.captures[i])) ++i;
    while (!manager.claims.empty()) SettleClaim(manager.claims.front());
}
