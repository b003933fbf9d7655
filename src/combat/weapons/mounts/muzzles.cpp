#include "combat/weapons/mounts/muzzles.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/states/states.h"
#include "core/log/assert.h"
#include "world/models/models.h"
#include "world/models/pose/attach.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

// Muzzle tables

int wpn_FindUserpointIndex(const GpmModel* model, std::string_view name) {
    return name.empty() ? 0 : modelgpm_FindUserpointNumber(model, name);
}

void wpn_CompleteMuzzleTable(MuzzleTable table) {
    static constexpr int TAKEN_FROM[] = {0, 1, 2, 0, 1, 2, 0, 1, 2, 3, 4, 5, 6};
    for (int entry = MUZZLE_KINDS; entry <= MUZZLE_OVERHEAT; ++entry)
        if (!table[entry]) table[entry] = table[TAKEN_FROM[entry]];
}

int wpn_GetMuzzleAt(const DCB* object, int entry) {
    const VehicleDcb* gun = wpn_CarriesGun(object) ? dcb_AsVehicle(object) : nullptr;
    if (!gun || entry < 0 || entry > MUZZLE_OVERHEAT) return 0;
    return gun->item->attrib2 & ITEM2_HAS_TURRET ? gun->second_muzzles[entry] : gun->muzzles[entry];
}

int wpn_GetMuzzleIndex(const DCB* object, int barrel, int kind) {
    ASSERT(barrel >= 0 && barrel < 4 && kind >= 0 && kind < MUZZLE_KINDS);
    return wpn_GetMuzzleAt(object, barrel * MUZZLE_KINDS + kind);
}

// Guns and vehicles

void wpn_SetGunRegisters(DCB* object, Fixed partOfTick) {
    const VehicleDcb* gun = dcb_AsVehicle(object);
    if (!wpn_CarriesGun(gun)) return;
    auto left = [&](Angle turned) { return gun->driver ? math_Mul(turned, FIXED_ONE - partOfTick) : 0; };
    auto partOfATurn = [](Angle angle) { return static_cast<int32_t>(static_cast<uint32_t>(angle) >> 16); };
    ctrlreg_Set(REG_VEHICLE_GUNYAW, partOfATurn(gun->turret_yaw - left(gun->turned_yaw)));
    ctrlreg_Set(REG_VEHICLE_GUNPITCH, partOfATurn(gun->turret_pitch - left(gun->turned_pitch)));
    ctrlreg_Set(REG_HEAT_GLOW, std::min(wpn_GetHeatLevel(wpn_GetVehicleWeaponState(gun)), HEAT_FULL));
}

bool wpn_GetUserpointPose(FixedPose* out, FixedVec* direction, DCB* object, const GpmModel* model, int userpoint) {
    const GpmUserpoint* point = modelgpm_GetUserpoint(model, userpoint);
    if (!point || !object->item || model->levels.empty()) return false;
    wpn_SetGunRegisters(object);
    if (object->item->pose) object->item->pose(object->model, object);
    FixedMatrix matrix = object->matrix;   // of what is attached, its parent's move has set it
    if (!object->parent || !(object->flags & DCB_MATRIX_SET)) dcb_BuildMatrix(&matrix, object);
    if (direction) attach_GetUserpointWorld(out, matrix, direction, object, *point, *model);
    attach_GetUserpointWorld(out, matrix, /*direction=*/nullptr, object, *point, *model);
    return true;
}

static FixedVec Ahead(const FixedPose& pose) { return math_PointAhead(pose, FIXED_ONE) - pose.position; }

static MuzzleKind KindNow(const WeaponSlot* state) {
    if (state->state == WS_FIRE && state->next_state == WS_RECOIL) return MUZZLE_FIRING;
    return state->state == WS_RECOIL ? MUZZLE_RECOIL : MUZZLE_AT_REST;
}

// `tableMuzzle` counts when the weapon has no model of its own.
static void GetMuzzle(FixedPose* out, FixedVec* direction, DCB* object, WeaponSlot* state, int userpoint,
                      int tableMuzzle) {
    *out = object->pose;
    if (direction) *direction = Ahead(object->pose);
    const WeaponDef* w = state->weapon;
    if (!w) return;
    bool onWeapon = w->gfx3 || !object->model;
    state->muzzle = static_cast<uint8_t>(onWeapon ? w->launch_userpoint : tableMuzzle);
    wpn_GetUserpointPose(out, direction, object, onWeapon ? w->gfx3 : object->model,
                         userpoint ? userpoint : state->muzzle);
}

void wpn_GetMuzzlePosition(FixedPose* out, FixedVec* direction, DCB* object, WeaponSlot* state, int userpoint) {
    if (!state) state = &object->gun;
    GetMuzzle(out, direction, object, state, userpoint, wpn_GetMuzzleIndex(object, state->loaded & 3, KindNow(state)));
}

void wpn_GetMountMuzzlePosition(FixedPose* out, FixedVec* direction, DCB* object, WeaponSlot* state, int userpoint) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle) return wpn_GetMuzzlePosition(out, direction, object, state, userpoint);
    if (!state) state = &vehicle->second_gun;
    int barrel = state->loaded & 3;
    MuzzleKind kind = state->view_flags & SLOT_FIXED_MUZZLE ? MUZZLE_AT_REST : KindNow(state);
    int muzzle = wpn_GetMuzzleIndex(object, barrel, kind);
    if (!muzzle && kind == MUZZLE_RECOIL) muzzle = wpn_GetMuzzleIndex(object, barrel, MUZZLE_FIRING);
    GetMuzzle(out, direction, object, state, userpoint, muzzle);
    if (state->muzzle && obj_IsVehicle(vehicle)) out->position.z += vehicle->muzzle_rise;
}

// Effects

static MuzzlePlace OnModel(const FixedMatrix& matrix, const GpmUserpoint& point) {
    MuzzlePlace place;
    math_TransformFixed(matrix, point.position, &place.position);
    geo_RotatePoint(matrix, point.orientation == FixedVec{} ? FixedVec{FIXED_ONE} : point.orientation,
                    &place.direction);
    return place;
}

static MuzzlePlace BeforeTheEyes(const GpmUserpoint& point) {
    player_UpdateMuzzleTransform();
    FixedMatrix matrix = player_Muzzle.matrix;
    math_SetFixedTranslation(&matrix, player_Muzzle.muzzle);
    return OnModel(matrix, point);
}

// The weapon's grip lies in the palm that carries the userpoint "HAND".
static bool GetHandMatrix(FixedMatrix* out, const PersonDcb* person) {
    const GpmUserpoint* hand = modelgpm_FindUserpointByName(person->model, "HAND");
    if (!hand) return false;
    FixedPose grip;
    attach_GetUserpointWorld(&grip, person->matrix, /*direction=*/nullptr, person, *hand, *person->model);
    math_AnglesToMatrix(out, grip);
    return true;
}

static MuzzlePlace InHand(const PersonDcb* person, const GpmUserpoint* point) {
    FixedMatrix hand;
    if (point && GetHandMatrix(&hand, person)) return OnModel(hand, *point);
    return {person->pose.position + person->eye_offset, Ahead(person->pose)};
}

MuzzlePlace sim_GetMuzzleTransform(DCB* owner, WeaponSlot* slot, int userpoint, bool firstPerson) {
    const WeaponDef* w = slot ? slot->weapon : nullptr;
    if (!w) return {owner->pose.position, Ahead(owner->pose)};
    if (const GpmUserpoint* point = firstPerson ? modelgpm_GetUserpoint(w->gfx1, userpoint) : nullptr)
        return BeforeTheEyes(*point);
    if (firstPerson) userpoint = 0;   // of the other model
    DCB* gun = slot->mount ? slot->mount : owner;
    if (const PersonDcb* person = dcb_AsPerson(gun))
        return InHand(person, modelgpm_GetUserpoint(w->gfx3, userpoint ? userpoint : w->launch_userpoint));
    FixedPose pose;
    MuzzlePlace place;
    if (slot == &gun->gun)
        wpn_GetMuzzlePosition(&pose, &place.direction, gun, slot, userpoint);
    else
        wpn_GetMountMuzzlePosition(&pose, &place.direction, gun, slot, userpoint);
    place.position = pose.position;
    return place;
}
