// What the HUD calls things and people: waypoints, flags, players and takeover points, and the colours of squads and
// leaders.
#include "core/text/names.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/settings/loadout.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/markers.h"
#include "hud/overlays/blips.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/objects/sides.h"

// Turns objects, people, squads and scores into the words and colours that the rest of the HUD
// prints. Labels are looked up by key, in the mission's strings before the game's, and fall back
// by stages to a default. An empty string tells the caller that there is nothing to show, so
// callers test for it. Indices out of range get a neutral answer instead of being read from a
// table.
static constexpr size_t NAME_LENGTH = 63;

// --- Waypoints and flags

// The mission names its own places, the game those that every mission has.
static std::string WaypointText(std::string_view key) {
    const char* own = text_GetMissionString("WPNames", key);
    return *own ? own : text_GetGameString("WPNames", key);
}

bool hud_IsFlagBayItem(int id) {
    // The bay of team 1 has an id tested by itself; the others form one range.
    return id == ITEM_ID_BAY_TEAM_1 || (id >= ITEM_ID_BAY_TEAM_2 && id <= ITEM_ID_BAY_LAST);
}

// Takes the flag and the bay of a side alike. The result 0 means neither side 1 nor side 2, and
// other code uses it as false.
int hud_TeamOfFlagItem(int id) {
    if (id == ITEM_ID_FLAG_TEAM_1 || id == ITEM_ID_BAY_TEAM_1) return 1;
    return id == ITEM_ID_FLAG_TEAM_2 || id == ITEM_ID_BAY_TEAM_2 ? 2 : 0;
}

static std::string KindOfGoal(const ItemDef& item) {
    // The first match wins. An empty result sends hud_GetObjectLabel on to the object's numbered
    // name.
    if (item.attrib & ITEM_ARMORY) return WaypointText("STRWPNAMEARMORY");
    if (item.attrib & ITEM_SD) return WaypointText("STRWPNAMETARGET");
    if (gametype_IsFlagItem(item.id) || item.id == ITEM_ID_FLAG_TEAM_3 || item.id == ITEM_ID_FLAG_TEAM_4)
        return WaypointText("STRWPNAMEFLAG");
    return hud_IsFlagBayItem(item.id) ? WaypointText("STRWPNAMEFLAGBAY") : "";
}

std::string hud_GetObjectLabel(const DCB* object) {
    bool network = game_Role.network_game;
    if (std::string kind = network && object->item ? KindOfGoal(*object->item) : ""; !kind.empty()) return kind;
    // Network games other than cooperative ones number their names one higher: a name_number of 4
    // looks up STRWPNAME005 there and STRWPNAME004 elsewhere.
    int number = object->name_number + (network && !(game_Start.game_type & GAMETYPE_BIT_COOP));
    std::string name = WaypointText(text_Format("STRWPNAME%03i", number));
    // A name of "null" counts as no name, like an empty one.
    return name.empty() || name_Same(name, "null") ? WaypointText("STRWPNAMEDEFAULT") : name;
}

// --- People

std::string hud_GetPlayerNameText(const ClientPlayerEntry& entry) {
    std::string text = text_Literal(entry.DisplayName());
    if (!entry.squad_tag.empty()) text += " <ch>" + text_Literal(entry.squad_tag) + "<co>";
    // The limit is applied last, so it covers the name, the squad's tag and the markup between
    // them together.
    return text.substr(0, NAME_LENGTH);
}

std::string hud_GetOwnNameText(const DCB* person) {
    // Someone without a name is called after their item, marked with "^". In that case the item
    // must exist; hud_GetPersonNameText has checked it before it calls this.
    return person->name[0] ? std::string(person->name) : std::string("^") + person->item->name;
}

std::string hud_GetPersonNameText(const DCB* person) {
    // The pool is asked before a field of the person is read.
    if ((game_Match.mpattrib & RULE_NO_FRIENDLY_TAGS) || dcb_PoolOf(person) < 0 || !person->item) return {};
    // Those who are not players are named only to their comrades. A player is named to either
    // side, provided that the client has an entry for them.
    if (!(person->flags & DCB_PLAYER)) return AreComrades(person, player_Local) ? hud_GetOwnNameText(person) : "";
    const ClientPlayerEntry* entry = client_FindPlayer(person);
    return entry ? hud_GetPlayerNameText(*entry) : "";
}

const char* hud_ClassName(const DCB* object) {
    static constexpr const char* CLASSES[] = {"STROVR_MEDIC", "STROVR_SNIPER", "STROVR_GUNNER", "STROVR_RIFLEMAN",
                                              "STROVR_ENGINEER"};
    const PersonDcb* person = dcb_AsPerson(object);
    // What is not a person gives -1, which the cast makes huge. So it fails the same test as a
    // class beyond the list and is called unknown.
    auto index = static_cast<size_t>(person ? person->character_class - FIRST_CLASS : -1);
    return hud_Text(index < std::size(CLASSES) ? CLASSES[index] : "STROVR_UNKNOWN");
}

uint32_t hud_SquadColour(int index) {
    static constexpr uint32_t COLOURS[] = {0xFFFFFFFF, 0xFFFFD860, 0xFFFF9C48, 0xFFFF80C0, 0xFFC890FF,
                                           0xFF70B0FF, 0xFF50E0E8, 0xFF50E0A0, 0xFFB0F060, 0xFFD8B890,
                                           0xFFC0C0C0, 0xFF9088F0, 0xFF90A860, 0xFFE0E0B0};
    // Index 0, a negative one, and 14 or more give white.
    return COLOURS[index > 0 && index < static_cast<int>(std::size(COLOURS)) ? index : 0];
}

// The wish ends in effect once the person sits in a vehicle, even if info_mode still holds it.
bool hud_WantsRide(const DCB* person) { return person->info_mode == INFO_WANTS_RIDE && !obj_IsVehicle(person->parent); }

// --- Hills and takeover points

ClientTeamScore hud_TeamScore(int team) {
    const std::vector<ClientTeamScore>& teams = client_Players.scoreboard.teams;
    // A team that the scoreboard lacks gets an empty score, so callers may ask without checking
    // the size.
    return static_cast<size_t>(team) < teams.size() ? teams[static_cast<size_t>(team)] : ClientTeamScore{};
}

uint32_t hud_LeaderColour(int lead) { return lead > 0 ? 0xFF4060FF : lead < 0 ? 0xFFFF2020 : game_TextColour(); }

int hud_ZoneNumber(const DCB* point) { return point->zone & 0x1F; }
// A point without a side is nobody's own, even when the local player's team is 0 as well.
bool hud_IsOwnPoint(const DCB* point) { return point->team && point->team == player_Local->team; }

// An index of 2 gives the letter C, and in hud_PointName the key STRWPNAME003.
std::string hud_PointLetter(const DCB* point) { return {static_cast<char>('A' + dcb_FindInsertionPoint(point))}; }

std::string hud_PointName(const DCB* point) {
    std::string name = WaypointText(text_Format("STRWPNAME%03d", dcb_FindInsertionPoint(point) + 1));
    return name.empty() ? hud_PointLetter(point) : name;
}

std::vector<const DCB*> hud_ShownTakeoverPoints() {
    std::vector<const DCB*> points;
    // Insertion points are numbered from 1, the last one included.
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) {
        const DCB* point = dcb_GetInsertionPoint(n);
        // Points without an item or a zone are passed over before the map is searched for their
        // blip.
        const MapBlip* blip = point->item && point->zone ? blip_FindByObject(point) : nullptr;
        if (blip && blip->level >= BLIP_LEVEL_SHOWN) points.push_back(point);
    }
    return points;
}
