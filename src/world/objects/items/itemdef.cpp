#include "world/objects/items/itemdef.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "core/text/names.h"
#include "render/objects/transformtable.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cctype>
#include <unordered_map>

std::deque<ItemDef> itm_Defs(1);
Spawnable itm_Spawnables[SPAWNABLES_MOST];
static std::unordered_map<int, int> indexById;

ItemDef* itm_Get(int index) {
    return index > 0 && index < static_cast<int>(itm_Defs.size()) ? &itm_Defs[static_cast<size_t>(index)] : nullptr;
}

int itm_FindById(int id) {
    auto found = indexById.find(id);
    return found == indexById.end() ? 0 : found->second;
}

int itm_FindByName(std::string_view name) {
    for (int i = 1; const ItemDef* item = itm_Get(i); ++i)
        if (name_Same(item->name, name)) return i;
    return -1;
}

int itm_NewDef(int id) {
    int index = static_cast<int>(itm_Defs.size());
    itm_Defs.emplace_back().id = id;
    indexById.try_emplace(id, index);
    return index;
}

void itm_Reset() {
    indexById.clear();
    itm_Defs.clear();
    itm_Defs.emplace_back();
    for (Spawnable& row : itm_Spawnables) row = {};
}

void itm_BindHandlers(ItemDef* item) {
    bool breaks = !item->class_tag[0] && item->hp > 0 && item->kind != KIND_PERSON;
    item->object_class = obj_FindClass(breaks ? "thng" : item->class_tag);
    item->initialise = item->object_class ? item->object_class->initialise : nullptr;
    item->move = obj_FindMotion(item->move_function);
    item->save = sim_FindCategory(item->category);
    item->draw = nullptr;
    item->pose = nullptr;
    if (!item->render_function[0]) return;
    uint32_t tag = obj_ParseTag(item->render_function);
    RegisterFunction unused;
    obj_FindTypeOps(tag, &item->draw, &unused);
    item->pose = obj_FindTypeOpC(tag);
}

// Seats are userpoints: "site..." for passengers, in the model's order, "ctrl..." or "drvr..." for the driver and
// "usegun" for the gunner. A digit after the word picks the way of sitting.
static void FindSeats(ItemDef* item) {
    std::fill(std::begin(item->seat_points), std::end(item->seat_points), uint8_t{0});
    std::fill(std::begin(item->seat_kinds), std::end(item->seat_kinds), uint8_t{0});
    int passengers = 0;
    for (int n = 1; n <= UINT8_MAX; ++n) {
        const GpmUserpoint* point = modelgpm_GetUserpoint(item->models[0], n);
        if (!point) break;
        int slot = -1;
        if (name_Begins(point->name, "site"))
            slot = passengers < SEAT_DRIVER ? passengers++ : -1;
        else if (name_Begins(point->name, "ctrl") || name_Begins(point->name, "drvr"))
            slot = SEAT_DRIVER;
        else if (name_Begins(point->name, "usegun"))
            slot = SEAT_GUNNER;
        if (slot < 0 || item->seat_points[slot]) continue;
        item->seat_points[slot] = static_cast<uint8_t>(n);
        char digit = slot == SEAT_GUNNER ? '1' : point->name[4];
        item->seat_kinds[slot] =
            std::isdigit(static_cast<unsigned char>(digit)) ? static_cast<uint8_t>(digit - '0') : 1;
    }
}

// Effects name their userpoints; objects work with numbers.
static void FindEffects(ItemDef* item) {
    auto resolve = [&](ItemEffect& effect) {
        auto number = [](const char* name) { return name[0] ? ptl_FindStockEffect(name) : 0; };
        effect.number = number(effect.effect);
        effect.number2 = number(effect.effect2);
        effect.mask = 0;
        for (int n = 1; n <= EFFECT_POINTS; ++n) {
            const GpmUserpoint* point = modelgpm_GetUserpoint(item->models[0], n);
            if (point && name_Same(point->name, effect.point)) effect.mask |= static_cast<uint16_t>(1 << (n - 1));
        }
    };
    for (ItemEffect* effect : {&item->particledeath, &item->particleh2odeath, &item->particlefire, &item->particleother,
                               &item->particlefinale, &item->idle})
        resolve(*effect);
    for (ItemEffect& effect : item->emitters) resolve(effect);
}

void dcb_EnableItemType(int index) {
    ItemDef* item = itm_Get(index);
    if (!item || item->enabled) return;
    item->enabled = true;
    for (size_t i = 0; i < std::size(item->models); ++i)
        if (item->model_names[i][0]) item->models[i] = modelgpm_GetModel(item->model_names[i]);
    FindSeats(item);
    FindEffects(item);
    for (const ItemAttachment& attachment : item->attachments)
        if (attachment.item_id) dcb_EnableItemType(itm_FindById(attachment.item_id));
    for (int row = 0; item->attrib2 & ITEM2_VEHICLE_BAY && row < SPAWNABLES_MOST; ++row)
        if (item->vehicles >> row & 1) dcb_EnableItemType(itm_FindById(itm_Spawnables[row].item_id));
}

void itm_DisableAll() {
    for (ItemDef& item : itm_Defs) {
        item.enabled = item.points_known = false;
        for (GpmModel*& model : item.models) model = nullptr;
    }
}

void itm_BindSounds() {
    for (ItemDef& item : itm_Defs) {
        item.profile = snd_FindProfile(item.sound_profile);
        item.profile_female = snd_FindProfile(item.sound_profile_female);
        item.sounds = item.profile ? item.profile->sets : nullptr;
        item.sounds_female = item.profile_female ? item.profile_female->sets : nullptr;
        auto choose = [&](const char* own, int slot) {
            if (own[0]) return snd_FindSound(own);
            return item.sounds ? item.sounds[slot] : nullptr;
        };
        for (int i = 0; i < ITEM_LOOPS; ++i) item.loops[i] = choose(item.loop_names[i], i);
        item.sounddeath = choose(item.death_name, PROFILE_DEATH);
        item.door_open = choose(item.door_open_name, PROFILE_DOOR_OPEN);
        item.door_close = choose(item.door_close_name, PROFILE_DOOR_CLOSE);
        item.break_sound = item.break_name[0] ? snd_FindSound(item.break_name) : nullptr;
    }
}

void itm_ClearSoundSets() {
    for (ItemDef& item : itm_Defs) {
        item.sounds = item.sounds_female = nullptr;
        item.sounddeath = item.door_open = item.door_close = item.break_sound = nullptr;
        for (SndTrigSet*& loop : item.loops) loop = nullptr;
    }
}

int obj_PoolOfKind(int kind) {
    switch (kind) {
    case KIND_VEHICLE:
    case KIND_OBJECT:
        return POOL_MOVING;
    case KIND_DECORATION:
    case KIND_BUILDING:
        return POOL_STATIC;
    case KIND_PERSON:
        return POOL_PEOPLE;
    case KIND_MARKER:
        return POOL_MARKERS;
    default:
        return -1;
    }
}

bool obj_IsVehicle(const DCB* object) { return object && object->item && object->item->kind == KIND_VEHICLE; }
bool obj_IsAttrib20NonVehicle(const DCB* object) {
    return object && object->item && object->item->attrib & ITEM_EWEAP && !obj_IsVehicle(object);
}
