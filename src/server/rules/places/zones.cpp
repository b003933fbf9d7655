#include "server/rules/places/zones.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "server/life/spawnpoints.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

ZoneManager server_Zones;

static bool IsThere(const ZoneManager::Member& member) { return member.object->zone; }   // a script may remove one

static uint32_t ZoneBit(int zone) { return zone >= 0 && zone < 32 ? 1u << zone : 0; }

// A side's home zone is the one in which its spawn markers stand.
static int TeamOfMarker(int itemId) {
    for (int team = 1; team <= 4; ++team)
        if (itemId == TEAM_SPAWN_MARKERS[team].first || itemId == TEAM_SPAWN_MARKERS[team].later) return team;
    return 0;
}

void ZoneManager::Rebuild() {
    Reset();
    for (const DCB& marker : dcb_Markers())
        if (marker.item && marker.zone) SetHomeZone(TeamOfMarker(marker.item->id), marker.zone);
    auto take = [this](DCB& object) {
        if (object.item && object.item->attrib & ITEM_CHANGE_TEAM && !(object.flags & DCB_HIDDEN)) AddMember(&object);
    };
    for (DCB& object : dcb_Moving()) take(object);
    for (DCB& object : dcb_Static()) take(object);
    NumberMembers();
}

void ZoneManager::Reset() { *this = {}; }

void ZoneManager::AddMember(DCB* object) {
    if (!object || !object->zone || object->zone > ZONE_NUMBER_MOST || IsMember(object)) return;
    members_.push_back({object, 0});
    SetTeamMaskBit(object->team, object->zone);
}

void ZoneManager::NumberMembers() {
    int counted[256] = {};
    for (auto member = members_.rbegin(); member != members_.rend(); ++member)
        member->index = counted[member->object->zone]++;
}

void ZoneManager::RecountMasks() {
    std::ranges::fill(masks_, 0);
    for (const Member& member : members_) SetTeamMaskBit(member.object->team, member.object->zone);
}

uint32_t ZoneManager::GetTeamMask(int team) const { return IsTeam(team) ? masks_[team] : 0; }
int ZoneManager::GetHomeZone(int team) const { return IsTeam(team) ? homes_[team] : 0; }

void ZoneManager::SetTeamMaskBit(int team, int zone) {
    if (IsTeam(team)) masks_[team] |= ZoneBit(zone);
}

void ZoneManager::SetHomeZone(int team, int zone) {
    if (IsTeam(team)) homes_[team] = zone;
}

uint32_t ZoneManager::TeamZoneMask(int team) const {
    uint32_t own = 0, shared = 0;
    for (const Member& member : members_) (member.object->team == team ? own : shared) |= ZoneBit(member.object->zone);
    return own & ~shared;
}

bool ZoneManager::HoldsOutright(int team, int zone) const {
    auto isOthers = [&](const Member& member) { return member.object->zone == zone && member.object->team != team; };
    return (GetTeamMask(team) & ZoneBit(zone)) && std::ranges::none_of(members_, isOthers);
}

bool ZoneManager::CanTakeZone(int team, const DCB* object) const {
    if (!IsMember(object) || game_Start.game_type == GAMETYPE_CAC) return true;
    int zone = object->zone;
    if (zone == GetHomeZone(team) || (GetTeamMask(team) & ZoneBit(zone))) return object->team != team;
    return HoldsOutright(team, zone - 1) || HoldsOutright(team, zone + 1);
}

int ZoneManager::FirstTakeableZone(int team) const {
    for (const Member& member : members_)
        if (IsThere(member) && CanTakeZone(team, member.object)) return member.object->zone;
    return 0;
}

bool ZoneManager::FindMember(const DCB* object, int* zone, int* index) const {
    auto found = std::ranges::find(members_, object, &Member::object);
    if (found == members_.end()) return false;
    if (zone) *zone = object->zone;
    if (index) *index = found->index;
    return true;
}

bool ZoneManager::IsMember(const DCB* object) const { return FindMember(object, /*zone=*/nullptr, /*index=*/nullptr); }

int ZoneManager::CountTeamMembers(int team) const {
    return static_cast<int>(
        std::ranges::count_if(members_, [team](const Member& member) { return member.object->team == team; }));
}

bool ZoneManager::AllOneTeam(int* team) const {
    auto first = std::ranges::find_if(members_, IsThere);
    if (!gametype_HasZones(game_Start.game_type) || first == members_.end()) return false;
    int its = first->object->team;
    auto isOthers = [its](const Member& member) { return IsThere(member) && member.object->team != its; };
    if (std::ranges::any_of(members_, isOthers)) return false;
    *team = its;
    return true;
}

bool ZoneManager::OpponentMaskUnchanged(int team, const DCB* object) {
    int opponent = server_GetOpponent(team);
    uint32_t before = GetTeamMask(opponent);
    RecountMasks();
    if (IsMember(object) && !(before & ZoneBit(object->zone))) return false;
    return GetTeamMask(opponent) == before;
}
