// The HUD's subject: the person whom it shows, with all that the elements read of them. Built anew for every frame.
// Safe without a device.
#pragma once
#include "world/objects/dcb/persondcb.h"
#include <span>

struct ItemDef;
struct WeaponDef;

inline constexpr Fixed AIM_REACH = 1000 * FIXED_ONE;
inline constexpr int NO_COUNT = -1;
enum Gear { GEAR_MEDIUM, GEAR_LOW, GEAR_HIGH };

struct HudSubjectState {
    PersonDcb* person = nullptr;
    FixedPose pose;   // as it is drawn
    int team = 0;
    Fixed health = 0;   // 0 to 1.0
    int stance = 0;     // StanceIcon

    WeaponSlot* slot = nullptr;
    const WeaponDef* weapon = nullptr;
    int reserve = NO_COUNT, loaded = NO_COUNT;   // rounds
    Fixed heat = 0;                              // below 1.0

    DCB* vehicle = nullptr;   // or the gun that they sit at
    int seat_kind = MOUNT_NONE;
    int gear = GEAR_HIGH;
    bool flies = false;
    Fixed height = 0;   // of an aircraft, above the ground

    DCB* target = nullptr;   // what their weapon has locked onto, else what lies under the crosshair
    bool target_shown = false, target_locked = false;
    Fixed range = 0;   // to where the weapon points; above AIM_REACH: nothing is there

    std::span<const DCB* const> contacts;   // yellow on the threat ring; no sensor lists any

    DCB* waypoint = nullptr;   // the selected one
    FixedVec impact_point;     // where a lobbed round would come down
    int impact_distance = 0;   // metres

    bool Drives() const { return seat_kind == MOUNT_DRIVER || seat_kind == MOUNT_DRIVER_ONLY; }
};
extern HudSubjectState hud_Subject;   // as the last frame had it

void sim_FillHudSubjectState(HudSubjectState* state, PersonDcb* person);

// Where a shot along this pose would first meet the ground, the water or an object; AIM_REACH ahead when nowhere.
struct AimTrace {
    FixedVec point;
    DCB* object = nullptr;
    bool hit = false;
};
AimTrace hud_TraceAim(const DCB* shooter, const FixedPose& from);

enum VehicleFamily { FAMILY_WHEELED, FAMILY_TANK, FAMILY_AIRCRAFT, FAMILY_BOAT, FAMILY_BIKE };
VehicleFamily hud_FamilyOf(const ItemDef* item);   // by its "unit_type"; wheeled for none

bool hud_IsSpectating();
bool hud_IsFriend(const DCB* person);   // of the subject, who is also their own
bool hud_IsNamed(const DCB* person);    // the player may read who they are, and see them on the map
bool hud_AimsAtFriend();   // at a person whom they should not shoot, and the game's rules let them be warned
int hud_MetresBetween(FixedVec a, FixedVec b);   // over the ground
