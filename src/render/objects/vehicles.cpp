#include "render/objects/vehicles.h"
#include "render/objects/transforms.h"
#include "render/queue/queue.h"
#include "vehicles/move/rotors.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cstdlib>

Mat4 veh_MuzzleMatrices[MODEL_SUB_OBJECTS];

static constexpr Angle BLUR_SPEED = 0x28F5C27;   // of a rotor, a tick: from here on its blades are a disc

namespace {

int32_t HighWord(Angle a) { return static_cast<int32_t>(static_cast<uint32_t>(a) >> 16); }
Fixed ClampToUnit(Fixed v) { return std::clamp(v, 0, FIXED_ONE); }

void SetRotors(const VehicleDcb& v) {
    ctrlreg_Set(REG_HELO_ROTOR, HighWord(v.rotor_angle));
    ctrlreg_Set(REG_HELO_TAILROTOR, HighWord(v.rotor_angle));
}

// The whole hangs on its first part that is still there, so that a wreck turns about what is left of it.
Mat4 BaseOf(const RModel& level, const VehicleDcb& v) {
    Mat4 place = render_GetPlace(&v);
    if (!v.hidden_parts) return place;
    size_t left = 0;
    while (left < level.subObjects.size() && left < 32 && v.hidden_parts >> left & 1) ++left;
    Vec3 pivot = level.subObjects[left < level.subObjects.size() && left < 32 ? left : 0].pivot;
    return math_MulFloatMatrix(math_FloatTranslation(-pivot.x, -pivot.y, -pivot.z), place);
}

struct Parts {
    const RModel& level;
    Mat4 base, matrices[MODEL_SUB_OBJECTS];

    Parts(const RModel& l, const VehicleDcb& v) : level(l), base(BaseOf(l, v)) {
        std::fill_n(matrices, level.subObjects.size(), base);
        for (int i = 0; i < 32; ++i)
            if (v.hidden_parts >> i & 1) Hide(i);
    }
    void Hide(int part) {
        if (static_cast<size_t>(part) < level.subObjects.size()) render_HidePart(matrices, part);
    }
    void HideIf(bool hide, int part) {   // 0: the item has no such part
        if (hide && part) Hide(part);
    }
    // Blades while it turns slowly, a disc when it is fast.
    void Rotor(const VehicleDcb& v, int blades, int disc) {
        HideIf(v.rotor_speed > BLUR_SPEED, blades);
        HideIf(v.rotor_speed < BLUR_SPEED, disc);
    }
};

int Draw(RModel* level, uint32_t flags, const DCB& object, const Parts& parts) {
    int muzzle = veh_GetMuzzlePart(&object, /*entry=*/nullptr);
    if (muzzle >= 0 && muzzle < MODEL_SUB_OBJECTS) {
        bool drawn = static_cast<size_t>(muzzle) < level->subObjects.size();
        veh_MuzzleMatrices[muzzle] = drawn ? parts.matrices[muzzle] : parts.base;
    }
    render_QueueModel(level, parts.matrices, /*world=*/nullptr, flags);
    return 0;
}

}   // namespace

int veh_DrawHelicopter(RModel* level, uint32_t flags, DCB* object, int lod) {
    const VehicleDcb* v = dcb_AsVehicle(object);
    if (!v || !v->item) return render_DrawStanding(level, flags, object, lod);
    veh_SetHelicopterRegisters(object);
    if (v->item->attrib & ITEM_FAST_ROPE) ai_DrawRope(object);
    Parts parts(*level, *v);
    const ItemDef& item = *v->item;
    parts.HideIf(v->flags & DCB_AIRBORNE, item.aux_parts[0]);
    parts.HideIf(v->rotor_speed == 0, item.aux_parts[1]);
    parts.Rotor(*v, item.rotor_parts[0], item.rotor_parts[1]);
    parts.Rotor(*v, item.rotor_parts[2], item.rotor_parts[3]);
    return Draw(level, flags, *object, parts);
}

int veh_DrawPlane(RModel* level, uint32_t flags, DCB* object, int lod) {
    const VehicleDcb* v = dcb_AsVehicle(object);
    if (!v || !v->item) return render_DrawStanding(level, flags, object, lod);
    veh_SetPlaneRegisters(object);
    Parts parts(*level, *v);
    const ItemDef& item = *v->item;
    bool airborne = v->flags & DCB_AIRBORNE;
    parts.HideIf(airborne, item.aux_parts[0]);
    parts.HideIf(!airborne && v->velocity == FixedVec{}, item.aux_parts[1]);
    parts.Rotor(*v, item.rotor_parts[0], item.rotor_parts[1]);
    parts.Rotor(*v, item.aux_parts[2], item.aux_parts[3]);
    return Draw(level, flags, *object, parts);
}

int veh_DrawGroundVehicle(RModel* level, uint32_t flags, DCB* object, int lod) {
    const VehicleDcb* v = dcb_AsVehicle(object);
    if (!v) return render_DrawStanding(level, flags, object, lod);
    veh_SetGroundVehicleRegisters(object);
    return Draw(level, flags, *object, Parts(*level, *v));
}

void veh_SetHelicopterRegisters(DCB* object) {
    ctrlreg_SetVehicleRegisters(object);
    const VehicleDcb* v = dcb_AsVehicle(object);
    if (!v) return;
    SetRotors(*v);
    ctrlreg_Set(REG_HELO_GEAR, v->landing_gear & 0xffff);
    if (!v->vehicle_ai) ctrlreg_Set(REG_HELO_GUNPITCH, v->gun_pitch >> 16);
}

void veh_SetPlaneRegisters(DCB* object) {
    if (const VehicleDcb* v = dcb_AsVehicle(object)) {
        SetRotors(*v);
        ctrlreg_Set(REG_VEHICLE_WHEELS, HighWord(v->wheel_spin));
        ctrlreg_Set(REG_VEHICLE_STEERING, HighWord(v->steer_angle));
    }
    ctrlreg_SetVehicleRegisters(object);
}

void veh_SetGroundVehicleRegisters(DCB* object) {
    if (const VehicleDcb* v = dcb_AsVehicle(object)) {
        const Fixed* s = v->susp_comp;
        ctrlreg_Set(REG_VEHICLE_WHEELS, HighWord(v->wheel_spin));
        ctrlreg_Set(REG_VEHICLE_STEERING, HighWord(v->steer_angle));
        ctrlreg_Set(REG_VEHICLE_SPEED, std::min(std::abs(v->drive_speed), FIXED_ONE));
        ctrlreg_Set(REG_VEHICLE_TIRE00, ClampToUnit(s[0]));
        ctrlreg_Set(REG_VEHICLE_TIRE00 + 1, ClampToUnit(s[1]));
        ctrlreg_Set(REG_VEHICLE_TIRE00 + 2, ClampToUnit((s[0] + s[2]) >> 1));
        ctrlreg_Set(REG_VEHICLE_TIRE00 + 3, ClampToUnit((s[3] + s[1]) >> 1));
        ctrlreg_Set(REG_VEHICLE_TIRE00 + 4, ClampToUnit(s[3]));
        ctrlreg_Set(REG_VEHICLE_TIRE00 + 5, ClampToUnit(s[2]));
        ctrlreg_Set(REG_VEHICLE_TRACK_L, HighWord(v->track_phase[0]));
        ctrlreg_Set(REG_VEHICLE_TRACK_R, HighWord(v->track_phase[1]));
        SetRotors(*v);
    }
    ctrlreg_SetVehicleRegisters(object);
}
