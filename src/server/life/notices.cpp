#include "server/life/notices.h"
#include "combat/rules/score/scoring.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "net/session/send.h"
#include "server/rules/places/zones.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/objects/sides.h"

static int Subject(const DCB* person) { return dcb_AsPerson(person) ? dcb_GetIndex(POOL_PEOPLE, person) : NOBODY; }

static CannedMessage At(CannedMessage notice, const DCB* place) {
    notice.x = place->pose.position.x >> 16;
    notice.y = place->pose.position.y >> 16;
    return notice;
}

CannedMessage server_MakeNotice(int code, const DCB* a, const DCB* b, const DCB* c) {
    CannedMessage notice{code, Subject(a), Subject(b), Subject(c)};
    return a ? At(notice, a) : notice;
}

static void Score(DCB* player, ScoreEvent event, DCB* other = nullptr) {
    if (game_Role.host && player) score_AddEvent(game_Start.game_type, player, event, other);
}

// --- Objects

static std::string NameOf(const DCB* person) {
    const ServerPlayerSlot* slot = server_FindSlotByDcb(person);
    return slot ? text_Literal(slot->name) : text_GetGameString("Client", "STRCLI01");
}

// As a text, which every guest can read.
static void AnnounceTarget(const DCB* hitter, int loser) {
    if (!gametype_HasTargets(game_Start.game_type) || (loser != 1 && loser != 2)) return;
    int winner = server_GetOpponent(loser);
    std::string text = txt_Fill(text_GetGameString("Server", loser == 1 ? "STRSRV_BLUETARGET" : "STRSRV_REDTARGET"),
                                {NameOf(hitter), server_GetTeamResult(winner), server_State.team_targets[loser]});
    net_Send(TO_PLAYERS, TextMessage{CHANNEL_SERVER, NOBODY, std::move(text)});
    net_Send(ToTeam(winner), SoundMessage{SoundMessage::EVERYWHERE, "TARGET_WIN"});
    net_Send(ToTeam(loser), SoundMessage{SoundMessage::EVERYWHERE, "TARGET_LOST"});
}

void server_BroadcastObjectHit(DCB* hitter, DCB* object) {
    if (!game_Role.host || !game_Role.network_game || !object) return;
    server_SendObjectEvent(object, 0);
    bool target = object->item && (object->item->attrib & ITEM_SD);
    // Their own side's targets win them nothing.
    if (!target || !hitter || AreComrades(hitter, object)) return;
    Score(hitter, SCORE_TARGET_DESTROYED, object);
    AnnounceTarget(hitter, object->team);
}

// A countdown that nobody winds up runs on below 0, so the lowest is the oldest's. Charges think again and again, and
// are never chosen: they have a limit of their own.
void server_RemoveObjectsByKey(const DCB* carrier, int pool, int itemId, int limit) {
    if (!game_Role.host || !carrier || pool < 0 || pool >= POOLS) return;
    int count = 0;
    DCB* oldest = nullptr;
    for (int i = 0; i < dcb_GetCount(pool); ++i) {
        DCB* object = dcb_GetObject(pool, i);
        if (!object->item || object->item->id != itemId || object->carrier != carrier) continue;
        ++count;
        if (object->think < (oldest ? oldest->think : 0)) oldest = object;
    }
    if (count > limit) server_SendObjectDelete(oldest);
}

void server_MakeRoom(int most, const std::function<bool(const VehicleDcb&)>& isOfKind) {
    int count = 0;
    VehicleDcb* oldest = nullptr;
    for (VehicleDcb& object : dcb_Moving()) {
        if (!object.item || !isOfKind(object)) continue;
        ++count;
        if (!oldest || object.moved_tick < oldest->moved_tick) oldest = &object;
    }
    if (count >= most) server_SendObjectDelete(oldest);
}

// --- Flags

static void AnnounceFlag(const CannedMessage& notice, const DCB* flag) {
    if (!game_Role.host || !flag) return;
    net_Send(TO_PLAYERS, At(notice, flag));
    server_SendSpecialItemState(flag);
}

static void AnnounceFlag(int code, const DCB* player, const DCB* flag) {
    AnnounceFlag(server_MakeNotice(code, player), flag);
}

void server_ScoreEvent10(DCB* player) { Score(player, SCORE_FLAG_PICKED_UP); }
void server_AnnounceFlagTaken(DCB* player, DCB* flag) { AnnounceFlag(CANNED_FLAG_TAKEN, player, flag); }

void server_AnnounceFlagDropped(const DCB* player, int side, DCB* flag) {
    AnnounceFlag(CannedMessage{CANNED_FLAG_DROPPED, Subject(player), NOBODY, side}, flag);
}

void server_AnnounceFlagSaved(DCB* player, DCB* flag) {
    Score(player, SCORE_FLAG_SAVED);
    AnnounceFlag(CANNED_FLAG_SAVED, player, flag);
}

void server_AnnounceFlagReturned(DCB* flag) {
    if (!flag || !flag->item) return;
    int which = flag->item->id == ITEM_ID_FLAG_TEAM_1 ? 0 : flag->item->id == ITEM_ID_FLAG_TEAM_2 ? 1 : 2;
    AnnounceFlag(CANNED_FLAG_RETURNED + which, /*player=*/nullptr, flag);
}

void server_AnnounceObjectEvent(DCB* player, DCB* flag) {
    if (!game_Role.host || !player || !flag) return;
    Score(player, SCORE_FLAG_CAPTURED, flag);
    net_Send(TO_PLAYERS, At(server_MakeNotice(CANNED_FLAG_CAPTURED, player), flag));
    if (game_Start.game_type == GAMETYPE_CTF) return server_SendObjectDelete(flag);
    dcb_DropCarried(player);
    dcb_ResetToSpawnPosition(flag);
    server_SendSpecialItemState(flag);
}

// --- Takeovers

static bool IsSpawnPoint(const DCB* point) {
    return game_Role.host && point && point->item && (point->item->attrib & ITEM_SPAWN_POINT);
}

static void AnnouncePoint(CannedCode ofTeam1, int team, const DCB* point, const DCB* claimer) {
    if (team == 1 || team == 2) net_Send(TO_PLAYERS, At(server_MakeNotice(ofTeam1 + team - 1, claimer), point));
}

void server_AnnounceTakeoverStart(DCB* point, int team, DCB* claimer) {
    if (IsSpawnPoint(point))
        AnnouncePoint(point->zone ? CANNED_ZONE_ATTACKED : CANNED_POINT_ATTACKED, team, point, claimer);
}

// Each side is told whether the front has moved, and what it may take next.
static void AnnounceFront(const DCB* point) {
    bool sameFront = server_Zones.OpponentMaskUnchanged(point->team, point);
    for (int team : {1, 2}) {
        int lost = sameFront ? CANNED_ZONE_LOST : CANNED_LEVEL_LOST;
        net_Send(ToTeam(team), CannedMessage{lost + (team == point->team), dcb_FindInsertionPoint(point),
                                             server_Zones.FirstTakeableZone(team)});
    }
}

void server_AnnounceTakeoverDone(DCB* point, DCB* claimer) {
    if (!IsSpawnPoint(point)) return;
    for (ServerPlayerSlot& slot : server_Slots()) slot.entryFlags &= static_cast<uint8_t>(~ENTRY_HURT_A_PLAYER);
    AnnouncePoint(point->zone ? CANNED_ZONE_TAKEN : CANNED_POINT_TAKEN, point->team, point, claimer);
    if (point->zone) AnnounceFront(point);
}
