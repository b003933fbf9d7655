#include "world/sim/soldier/surroundings.h"
#include "audio/mixer/reverb.h"
#include "audio/music/script/script.h"
#include "combat/wounds/death.h"
#include "game/game.h"
#include "game/role.h"
#include "game/ticks.h"
#include "missions/events/guests.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"
#include <algorithm>

PlayerSurroundings player_Surroundings;

void player_ResetSurroundings() {
    player_Surroundings = {.zones = {.reverb = mission_Header.reverb}};
    player_Surroundings.music[MUSIC_MISSION] = mission_Header.music_value;
    player_Surroundings.music[MUSIC_HEALTH] = 100;
}

static int ZoneValue(int kind, int otherwise, const DCB& player) {
    const MissionZone* zone = mission_FindZone(kind, player.pose.position);
    return zone ? zone->value1 : otherwise;
}

ZoneValues player_FindZoneValues(const DCB& player) {
    return {ZoneValue(ZONE_LOCATION, 0, player), ZoneValue(ZONE_MUSIC, 0, player),
            ZoneValue(ZONE_REVERB, mission_Header.reverb, player)};
}

// What the air does to a player, once a second.
static void ChangeHealth(PersonDcb* player) {
    auto health = static_cast<int16_t>(ZoneValue(ZONE_HEALTH, mission_Header.health_change, *player));
    auto mana = static_cast<int16_t>(ZoneValue(ZONE_MANA, mission_Header.mana_change, *player));
    if (health < 0) person_Hurt(player, -health, ANIM_DEATH_BULLET);
    if (health > 0)
        player->health = static_cast<int16_t>(
            std::min(player->health + health, std::max<int>(dcb_GetMaxHealth(player), player->health)));
    player->mana = static_cast<int16_t>(std::clamp(player->mana + mana, 0, 0x7FFF));
}

static void FindNearestSoldier(int32_t* words) {
    words[MUSIC_SOLDIER_NEAR] = words[MUSIC_HUNTED] = 0;
    Fixed nearest = INT32_MAX;
    for (const PersonDcb& person : dcb_People()) {
        if (!person.item_index || !person.ai || &person == player_Local || person.flags & (DCB_DEAD | DCB_HIDDEN))
            continue;
        if (AreComrades(&person, player_Local)) continue;   // no danger
        Fixed distance = math_Length(person.pose.position - player_Local->pose.position);
        if (distance >= nearest) continue;
        nearest = distance;
        words[MUSIC_SOLDIER_NEAR] = 1 + (distance >> 16);
        words[MUSIC_HUNTED] = person.ai->target == player_Local;
    }
}

// The other words are the scripts' own, and a dead player's stay as they were.
static void TellMusic(std::initializer_list<MusicWord> words) {
    for (MusicWord word : words) Music_SetVar(word, player_Surroundings.music[word]);
}

static bool IsNewSecond() { return game_TickCount % TICKS_PER_SECOND == 0; }

static void TellLocalPlayer() {
    PlayerSurroundings& s = player_Surroundings;
    s.music[MUSIC_GAME_OVER] = game_Session.game_over ? game_Session.result : 0;
    if (player_Local->health <= 0) {
        s.music[MUSIC_HEALTH] = 0;
        TellMusic({MUSIC_HEALTH, MUSIC_GAME_OVER});
        return;
    }
    const DCB* under = player_Local->support;
    const ItemDef* item = under ? under->item : nullptr;

    s.music[MUSIC_STANDING_ON] = item ? item->music : 0;
    s.music[MUSIC_ITEM] = item ? item->id : 0;
    if (game_Role.host) s.zones = player_FindZoneValues(*player_Local);
    s.music[MUSIC_ZONE_5] = s.zones.location;
    s.music[MUSIC_ZONE_6] = s.zones.music;
    int most = std::max(dcb_GetMaxHealth(player_Local), 1);
    s.music[MUSIC_HEALTH] = std::min(player_Local->health * 100 / most, 100);
    s.reverb = item && item->reverb ? item->reverb : s.zones.reverb;

    FindNearestSoldier(s.music);
    aud_SetReverbPreset(s.reverb);
    TellMusic({MUSIC_STANDING_ON, MUSIC_ZONE_5, MUSIC_ZONE_6, MUSIC_SOLDIER_NEAR, MUSIC_HUNTED, MUSIC_HEALTH,
               MUSIC_GAME_OVER, MUSIC_ITEM});

    if (!IsNewSecond() || !game_Role.host) return;
    if (const MissionZone* zone = mission_FindZone(ZONE_NEXT_MISSION, player_Local->pose.position))
        if (!mission_GetNextMission(*zone, s.nextMission)) s.nextMission[0] = 0;
}

void player_TickUpdate() {
    if (!player_Local) return;
    TellLocalPlayer();
    if (!IsNewSecond() || !game_Role.host) return;
    evt_TellZones();
    for (PersonDcb& person : dcb_People()) {
        bool plays = person.item_index && (person.flags & DCB_PLAYER) && !(person.flags & (DCB_DEAD | DCB_HIDDEN));
        if (plays && person.health > 0) ChangeHealth(&person);
    }
}
