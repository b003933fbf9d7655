#include "missions/load/create.h"
#include "combat/weapons/slots/soldiers.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "server/senders.h"
#include "vehicles/move/rotors.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>

static Angle Degrees(int degrees) { return static_cast<Angle>(int64_t{degrees} * 0x100000000 / 360); }
static Fixed Metres(int metres) { return std::clamp(metres, -32767, 32767) * FIXED_ONE; }
static Fixed Percent(int percent) { return static_cast<Fixed>(int64_t{percent} * FIXED_ONE / 100); }

// A co-operative game is played against them. Clients hear from the host whom it has left out.
static bool HasComputerSoldiers() {
    bool hosts = game_Role.network_game && game_Role.host;
    return !hosts || cfg_Settings.enable_ai || gametype_IsCoop(game_Start.game_type);
}

// Does this game have the object at all?
static bool IsWanted(const MissionObjectRecord& record, const ItemDef& item) {
    bool network = game_Role.network_game;
    int players = game_Start.player_limit, teams = game_Match.mp_numteams, type = game_Start.game_type;
    if (item.kind == KIND_PERSON && !HasComputerSoldiers()) return false;
    if (record.flags & RECORD_FROM_PLAYERS && (!network || players < record.least_players)) return false;
    if (record.flags & RECORD_TO_PLAYERS && network && players > record.most_players) return false;
    if (record.flags & (network ? RECORD_NOT_NETWORK : RECORD_ONLY_NETWORK)) return false;
    if (item.attrib & ITEM_4TEAM) return network && teams == 4 && gametype_MayHaveFourSides(type);
    return teams == 4 || (record.team != 3 && record.team != 4);
}

// People and vehicles have handlers that rely on their pool's tail.
static bool FitsPool(const DCB* object, const ItemDef& item) {
    bool person = dcb_AsPerson(object) != nullptr;
    if (item.kind == KIND_VEHICLE) return dcb_AsVehicle(object) != nullptr;
    return person == (item.kind == KIND_PERSON);
}

// Fills a name field from the mission's texts; at most `most` characters.
static bool SetText(char* field, size_t most, bool texts, const char* section, const char* key, int number) {
    const char* text = texts ? text_GetMissionString(section, text_Format("%s%03i", key, number).c_str()) : "";
    std::snprintf(field, most + 1, "%s", text);
    return text[0] != 0;
}

struct FlagPair {
    uint32_t record, object;
};
static uint32_t Translate(uint32_t flags, std::span<const FlagPair> pairs) {
    uint32_t out = 0;
    for (const FlagPair& pair : pairs)
        if (flags & pair.record) out |= pair.object;
    return out;
}
static constexpr FlagPair OBJECT_FLAGS[] = {
    {RECORD_GUARD, DCB_MOUNTED},        {RECORD_HORN, DCB_HORN},
    {RECORD_HOVER, DCB_HORN},           {RECORD_INDESTRUCTIBLE, DCB_INDESTRUCTIBLE},
    {RECORD_REFLECTIVE, DCB_REFLECTED}, {RECORD_NO_SHADOW, DCB_NO_TERRAIN_SHADOW},
};
static constexpr FlagPair AI_FLAGS[] = {
    {RECORD_BLIND, AI_BLIND}, {0x100, AI_SPARE_1},   {0x200, AI_SPARE_2},    {0x400, AI_SPARE_3},
    {0x800, AI_ATTACK_ALL},   {0x1000, AI_SPARE_4},  {0x2000, AI_SPARE_5},   {0x8000, AI_SPARE_6},
    {0x40000, AI_SPARE_8},    {0x80000, AI_SPARE_9}, {0x100000, AI_SPARE_7}, {RECORD_COWARD, AI_COWARD},
};

static void SetAi(DCB* object, const MissionObjectRecord& r) {
    MissionAiRecord* ai = mission_AllocAiRecord(object);
    if (!ai) {
        log_Problem("mission: no AI record is left for the object with SSN %i", object->ssn);
        return;
    }
    std::memcpy(ai->profile, r.profile, sizeof r.profile);
    ai->flags = Translate(r.flags, AI_FLAGS);
    ai->designer_setting = r.designer_setting;
    ai->soldier_setting = r.soldier_setting;
    ai->second_hit_chance = std::clamp(100 - r.second_miss_chance, 0, 100);
    ai->hit_chance = std::clamp(100 - r.miss_chance, 0, 100);
    ai->accuracy = Percent(r.accuracy);
    ai->second_accuracy = Percent(r.second_accuracy);
    if (mission_Header.map_flags & MAP_POOR_AIM && ai->accuracy > 0x4CCC) ai->accuracy -= 0x2666;
    ai->angle = r.angle * 256 / 360;
    ai->vision = Metres(r.vision_range);
    ai->max_attack = r.max_attack ? Metres(r.max_attack) : ai->vision;
    ai->hearing = r.hearing ? Metres(r.hearing) : ai->vision;
    ai->respawn_time = r.respawn * TICKS_PER_SECOND;
    ai->search_timer = r.search_timer * TICKS_PER_SECOND;
    ai->fire_timer = r.fire_timer * TICKS_PER_SECOND;
    ai->reaction_timer = r.reaction_timer * TICKS_PER_SECOND;
    ai->alert = ai->calm_alert = r.alert;
    if (r.route > 0) {
        ai->route_mode = 1;
        ai->route = r.route;
        ai->route_point = r.route_point;
    }
}

static Fixed MarkerSize(int radius) { return radius ? Metres(radius) : 0x8000; }

static void SetMarker(MarkerDcb* marker, const MissionObjectRecord& r, bool texts) {
    if (r.type == TYPE_WAYPOINT) {
        marker->wait = r.respawn * TICKS_PER_SECOND;
        marker->waypoint_value = r.waypoint_value;
        marker->completing_event = std::max<int16_t>(r.completing_event, 0);   // others write -1 for none
        // One without a radius that an event completes is reached by nothing else, however near somebody comes.
        marker->size = !r.radius && marker->completing_event ? 0 : MarkerSize(r.radius);
        marker->name_number = r.text_id;
        SetText(marker->name, 15, texts, "WPNames", "STRWPNAME", r.text_id);
        marker->chained = r.flags & RECORD_CHAINED;
    } else if (r.type == TYPE_EFFECT_MARKER) {
        std::memcpy(marker->effect_name, r.effect, sizeof r.effect);
        marker->effect_key = r.route_point;
    } else if (r.type == TYPE_ZONE) {
        marker->size = MarkerSize(r.radius);
        marker->name_number = r.text_id;
    } else if (r.type == TYPE_LOCATION) {
        marker->size = MarkerSize(r.radius);
        if (mission_LocationCount == LOCATION_NAMES) {
            log_Problem("mission: more than %i named locations", LOCATION_NAMES);
            return;
        }
        marker->location = mission_LocationCount++;
        char* name = mission_LocationNames[marker->location];
        if (!SetText(name, 63, texts, "Locations", "LOCATION", r.name_id))
            std::snprintf(name, 64, "LOCATION%03i", r.name_id);
    }
}

static void AddDoors(DCB* object) {
    const ItemDef& item = *object->item;
    bool building = item.kind == KIND_BUILDING || item.kind == KIND_DECORATION;
    if (!building || !(item.attrib & ITEM_DOOR)) return;
    for (int part = 1; part <= item.door_count; ++part) {
        int index = fader_Alloc();
        if (index < 0) return;
        *fader_Get(index) = {FADER_CLOSED, 0, item.door_rate, item.door_rate2, object, part};
        if (part == 1) object->first_fader = index;
    }
}

static void TakeItem(DCB* object, int index) {
    ItemDef* item = itm_Get(index);
    object->item_index = index;
    object->item = item;
    object->move = item->move;
    object->on_event = item->object_class ? item->object_class->event : nullptr;
    dcb_SetFullHealth(object);
}

static struct {
    std::map<int, int> unknownTypes;   // and how many objects asked for them
    int strangeGroups = 0;
} faults;

void mission_ReportFaults(std::string_view fileName) {
    std::string name(fileName);
    for (auto [type, count] : faults.unknownTypes)
        log_Problem("%s: no item has the type %i; %i object%s left out", name.c_str(), type, count,
                    count == 1 ? " is" : "s are");
    if (int count = faults.strangeGroups)
        log_Problem("%s: %i object%s in a group that does not exist (1 to %i do)", name.c_str(), count,
                    count == 1 ? " is" : "s are", MISSION_GROUPS - 1);
    faults = {};
}

// Computer soldiers are men, and take turns with the men's voices, 1 to 6. Who stands side by side thus dies with
// another cry. Guests are told, and saved games keep it.
static uint8_t VoiceOfSoldier(const PersonDcb* person) { return static_cast<uint8_t>(1 + dcb_HandleOf(person) % 6); }

bool mission_CreateObject(DCB* object, const MissionObjectRecord& r, bool texts) {
    dcb_Clear(object);
    int type = r.type;
    PersonDcb* person = dcb_AsPerson(object);
    if (type == TYPE_PLAYER_START) {
        if (game_Role.network_game || game_Match.mpattrib & RULE_NO_SINGLE_PLAYER_START) return false;
        type = 4999 + game_Start.character_class[0];
    }
    int index = itm_FindById(type);
    const ItemDef* item = itm_Get(index);
    if (!item) {
        ++faults.unknownTypes[type];
        return false;
    }
    if (!FitsPool(object, *item)) {
        log_Problem("mission: the object with SSN %i stands among the wrong kind, it is a \"%s\"", r.ssn, item->name);
        return false;
    }
    if (!IsWanted(r, *item)) return false;

    TakeItem(object, index);
    if (person && r.type == TYPE_PLAYER_START) {   // the host's slot takes them
        person->flags |= DCB_PLAYER;
        person->character_class = game_Start.character_class[0];
    }
    math_PoseFromAngles(&object->pose, r.position, Degrees(90 - r.heading), Degrees(r.pitch), Degrees(r.roll));
    object->ssn = r.ssn;
    if (person) person->voice = VoiceOfSoldier(person);
    object->team = object->original_team = static_cast<int8_t>(r.team);
    bool inGroup = r.group > 0 && r.group < MISSION_GROUPS;
    object->mission_group = inGroup ? r.group : int16_t{0};
    faults.strangeGroups += r.group && !inGroup;
    object->group = r.object_set;
    mission_ObjectSets.Add(object->group, object);
    object->designer_value = r.designer_value;
    object->designer_bytes[0] = r.designer_byte1;
    object->designer_bytes[1] = r.designer_byte2;
    object->budget_team = static_cast<int8_t>(r.team_budget);
    object->zone = r.spawn_group;
    object->name_number = r.linked;   // of waypoints and zones the text's number takes its place
    if (r.spawn_group) object->spawn_active = FIXED_ONE;
    object->think = mission_ThinkCounter % 60;
    mission_ThinkCounter += 11;
    if (r.name_id && type != TYPE_LOCATION) SetText(object->name, 15, texts, "PeopleNames", "STRNAME", r.name_id);

    object->flags |= Translate(r.flags, OBJECT_FLAGS);
    if (r.flags & RECORD_NO_RADAR) object->flags2 |= DCB2_NO_RADAR;
    if (VehicleDcb* vehicle = dcb_AsVehicle(object); vehicle && r.flags & RECORD_HOVER) {
        veh_StartRotor(vehicle);
        vehicle->landing_gear = FIXED_ONE;
    }
    if (item->attrib & ITEM_AIDATA) SetAi(object, r);
    if (MarkerDcb* marker = dcb_AsMarker(object)) SetMarker(marker, r, texts);
    object->zone_radius = static_cast<int16_t>(r.radius);
    if (r.spawn_group && object->zone_radius < 0) object->zone_radius = 0;
    AddDoors(object);
    return true;
}

bool mission_TakeType(DCB* object, int type) {
    dcb_Clear(object);
    int index = itm_FindById(type);
    const ItemDef* item = itm_Get(index);
    if (!item || !FitsPool(object, *item)) return false;
    TakeItem(object, index);
    AddDoors(object);
    return true;
}

static void TakeModels(DCB* object) {
    dcb_EnableItemType(object->item_index);
    object->model = object->item->models[0];
    object->husk_model = object->item->models[1];
    object->pending_husk = object->item->models[2];
}

// An item that comes with itself would fill the pool.
static bool IsPartOf(const DCB* object, int itemId) {
    while (object && object->item && object->item->id != itemId) object = object->parent;
    return object && object->item;
}

void mission_SpawnAttachments(DCB* parent, bool running) {
    if (!parent->item) return;
    for (int slot = 0; slot < ITEM_ATTACHMENTS; ++slot) {
        const ItemAttachment& attachment = parent->item->attachments[slot];
        if (!attachment.item_id || IsPartOf(parent, attachment.item_id)) continue;
        if (!parent->group) {
            parent->group = static_cast<uint8_t>(mission_ObjectSets.FirstFree());
            mission_ObjectSets.Add(parent->group, parent);
        }
        DCB* child = dcb_AllocObject(POOL_MOVING, 0);
        if (!child) return;
        MissionObjectRecord record;
        record.type = attachment.item_id;
        record.position = parent->pose.position;
        record.team = static_cast<uint8_t>(parent->team);
        record.group = static_cast<int8_t>(parent->mission_group);
        record.object_set = parent->group;
        if (!mission_CreateObject(child, record, /*texts=*/false)) continue;
        child->pose = parent->pose;
        child->flags = parent->flags;
        child->flags2 |= parent->flags2 & DCB2_ABSOLUTE;
        child->parent = parent;
        child->group_member = static_cast<uint8_t>(slot);
        child->attachment = static_cast<uint8_t>(slot + 1);
        if (running) {
            TakeModels(child);
            mission_SetupObject(child);
            if (child->item->initialise) child->item->initialise(child);
        }
        mission_SpawnAttachments(child, running);   // the gun on a turret
    }
    if (running) mission_ReportFaults("mission");
}

void mission_FinishObject(DCB* object) {
    TakeModels(object);
    mission_SetupObject(object);
    if (object->item->initialise) object->item->initialise(object);
    if (PersonDcb* person = dcb_AsPerson(object)) {
        sim_AttachAnimation(person);
        sim_ResetMotionState(person);
        wpn_ArmSoldier(person);
        soldier_Join(person);
    }
}

bool mission_SpawnInto(DCB* object, const MissionObjectRecord& record) {
    if (!mission_CreateObject(object, record, /*texts=*/true)) return false;
    mission_FinishObject(object);
    return true;
}

DCB* mission_SpawnObject(const MissionObjectRecord& record) {
    const ItemDef* item = itm_Get(itm_FindById(record.type));
    int pool = item ? obj_PoolOfKind(item->kind) : -1;
    DCB* object = pool < 0 ? nullptr : dcb_AllocObject(pool, /*key=*/1);
    if (!object || !mission_SpawnInto(object, record)) return nullptr;
    mission_SpawnAttachments(object, /*running=*/true);
    server_SendNewObject(object);
    return object;
}

void mission_SpawnAllAttachments() {
    for (int pool : {POOL_MOVING, POOL_STATIC})
        for (int i = 0, count = dcb_GetCount(pool); i < count; ++i) {
            DCB* object = dcb_GetObject(pool, i);
            if (!object->parent)
                mission_SpawnAttachments(object, /*running=*/false);   // else it took a free place just now
        }
}

void mission_LoadModels() {
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* object = dcb_GetObject(pool, i);
            if (object->item) TakeModels(object);
        }
}
