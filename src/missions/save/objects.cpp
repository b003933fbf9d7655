#include "missions/save/objects.h"
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/classes/camouflage.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/states.h"
#include "game/role.h"
#include "input/input.h"
#include "missions/load/create.h"
#include "vehicles/ai/netstate.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/seats.h"
#include "vehicles/move/wrecks.h"
#include "world/models/animmap.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <utility>

namespace {

// --- The record

// Where the head of a record stands, which says what it is.
enum { ITEM_AT = 0, HANDLE_AT = 32, SSN_AT = 36, REUSE_AT = 40, MOTION_AT = 1188 };

void DescribeObject(auto& at, DCB& o) {
    FieldRow(at, 4).Pose(o.pose);
    at.Number(28, o.flags);
    at.Number(SSN_AT, o.ssn);
    FieldRow(at, 48).Pose(o.previous);
    FieldRow(at, 72).Vector(o.velocity);
    at.Number(84, o.spin_rate.yaw);
    at.Number(88, o.spin_rate.pitch);
    at.Number(92, o.spin_rate.roll);
    at.Number(96, o.drive_speed);
    at.Number(100, o.health);
    at.Number(102, o.mana);
    at.Number(124, o.flags2);
    at.Number(132, o.mount_kind);
    at.Number(136, o.hidden_parts);
    at.Number(140, o.invulnerable);
    at.template As<int32_t>(144, o.mission_group);
    at.template As<int32_t>(148, o.team);
    at.Number(152, o.seat);
    at.Number(154, o.attackers);
    at.Number(156, o.weapon_stat);
    at.Number(160, o.turn_target);
    at.Number(164, o.death_tick);
    at.Number(168, o.scale);
    at.Number(184, o.think);
    at.Number(188, o.state_byte);
    at.Number(192, o.killing_ammo);
    at.template As<int32_t>(196, o.weapon_id);
    at.Number(200, o.ammo);
    at.Object(204, o.carried);
    at.Object(216, o.mounted_on);
    at.Object(220, o.carrier);
    at.Object(224, o.last_attacker);
    at.Object(228, o.parent);
    at.Object(232, o.killer);
    at.Number(1176, o.target_ssn);
    at.Number(1178, o.preferred_ssn);
    at.Number(1180, o.target_group);
    at.Number(1182, o.preferred_group);
    at.Number(1184, o.kill_byte);
}

void DescribePersonState(auto& at, PersonDcb& p) {
    at.Number(128, p.control);
    at.Number(172, p.requested_body);
    at.Number(176, p.body_state);
    at.Number(180, p.forced_animation);
}
void DescribeThingState(auto& at, DCB& o) {
    at.Number(172, o.powerup.countdown);
    at.Number(176, o.powerup.respawns_left);
    at.Number(180, o.break_state);
}

// As many of the AI record's words as the format has places for.
void DescribeAi(auto& at, MissionAiRecord& ai) {
    at.Number(236, ai.flags);
    at.Object(240, ai.target);
    FieldRow(at, 244).Vector(ai.start);
    at.template As<int32_t>(256, ai.alert);
    at.Number(260, ai.start_heading);
    at.Number(264, ai.target_counter);
    at.Number(268, ai.max_attack);
    at.Number(272, ai.hearing);
    at.Number(276, ai.vision);
    at.Number(280, ai.fire_timer);
    at.Number(284, ai.search_timer);
    at.Number(288, ai.reaction_timer);
    at.Number(292, ai.calm_alert);
    at.Number(296, ai.route_mode);
    at.Number(300, ai.route);
    at.Number(308, ai.route_point);
    for (size_t i = 0; i < std::size(ai.profile); ++i) at.Number(312 + i, ai.profile[i]);
}

// What moves it now, where that is not what its item says. The first six are the falls of the unit types.
struct MotionCode {
    uint32_t code;
    int unit_type;   // UNIT_NONE: any
    MotionFunction motion;
};
constexpr uint32_t MOTION_NONE = 0, MOTION_OF_ITEM = 0xFFFF;
constexpr MotionCode MOTION_CODES[] = {
    {1, UNIT_BOAT, veh_WreckSink},       {2, UNIT_SMALL_SHIP, veh_WreckSink}, {3, UNIT_MEDIUM_SHIP, veh_WreckSink},
    {4, UNIT_LARGE_SHIP, veh_WreckSink}, {5, UNIT_NONE, veh_WreckFall},       {6, UNIT_HELICOPTER, veh_HeliCrashFall},
    {7, UNIT_NONE, ai_SettleWreck},      {8, UNIT_NONE, ai_FallDebris},       {9, UNIT_NONE, veh_HeliWreckSettle},
    {10, UNIT_NONE, veh_WreckSink},
};

uint32_t CodeOfMotion(const DCB& o) {
    if (!o.move) return MOTION_NONE;
    for (const MotionCode& row : MOTION_CODES)
        if (row.motion == o.move && (!row.unit_type || row.unit_type == o.item->unit_type)) return row.code;
    return MOTION_OF_ITEM;
}

void RestoreMotion(uint32_t code, DCB* o) {
    bool carriesGuns = o->vehicle_ai && o->vehicle_ai->child_count;
    MotionFunction usual = carriesGuns ? ai_UpdateTurretChildren : o->item->move;
    o->move = code == MOTION_NONE ? nullptr : usual;
    if (!dcb_AsVehicle(o)) return;   // the others are for wrecks
    for (const MotionCode& row : MOTION_CODES)
        if (row.code == code) o->move = row.motion;
}

// --- The tail

void DescribeSlot(auto& row, WeaponSlot& slot) {
    row.Weapon(slot.weapon);
    row.Numbers(slot.countdown, slot.zero_elevation, slot.parallax, slot.magnification, slot.loaded, slot.carried,
                slot.overheat_end, slot.state, slot.next_state, slot.prev_state);
    row.Vector(slot.last_muzzle);
    row.Numbers(slot.last_yaw, slot.last_pitch, slot.raise, slot.phase, slot.sound_counter, slot.gun_index, slot.muzzle,
                slot.view_flags, slot.zero_index, slot.burst);
}

void MakeSound(WeaponSlot* slot, const DCB* owner) {
    for (int32_t* state : {&slot->state, &slot->next_state, &slot->prev_state})
        if (*state < 0 || *state >= WEAPON_STATES) *state = WS_IDLE;
    if (slot->zero_index < 0 || slot->zero_index >= ZERO_STEPS) slot->zero_index = 0;
    if (slot->weapon) slot->magnification = wpn_ClampMagnification(slot->weapon, owner, slot->magnification);
}

// A weapon that the object did not have comes with all that belongs to it.
void RestoreSlot(FieldRow<FieldReader>& row, WeaponSlot* slot, DCB* owner) {
    FieldRow<FieldReader> again = row;
    WeaponSlot saved;
    DescribeSlot(row, saved);
    if (slot->weapon != saved.weapon) wpn_InitSlot(slot, saved.weapon, owner);
    DescribeSlot(again, *slot);
    MakeSound(slot, owner);
}
void DescribeGun(FieldRow<FieldWriter>& row, WeaponSlot& slot, DCB&) { DescribeSlot(row, slot); }
void DescribeGun(FieldRow<FieldReader>& row, WeaponSlot& slot, DCB& owner) { RestoreSlot(row, &slot, &owner); }

void DescribeThing(auto& row, DCB& o) {
    row.Numbers(o.group, o.group_member, o.attachment, o.original_team, o.budget_team, o.zone, o.capture_team,
                o.info_mode, o.info_time, o.zone_radius, o.spawn_active, o.hold_count, o.carry_count, o.moved_tick,
                o.heat, o.radar, o.view_range, o.radar_range, o.placed, o.decoy_value, o.husk_fade_delay,
                o.husk_fade_start, o.damage_a, o.damage_b);
    row.Vector(o.blast_from);
    char own[sizeof o.name] = {};
    for (char& letter : &o == player_Local ? own : o.name) row.Number(letter);   // scripts change names
}

void DescribeRestOfAi(auto& row, MissionAiRecord& ai) {
    row.Numbers(ai.hit_chance, ai.second_hit_chance, ai.accuracy, ai.second_accuracy, ai.respawn_time, ai.waiting[0],
                ai.waiting[1], ai.min_engage, ai.max_engage, ai.ammo, ai.tracer_counter, ai.designer_setting,
                ai.soldier_setting, ai.angle);
    row.Object(ai.leader);
    row.Vector(ai.wind);
}

void DescribePerson(auto& row, PersonDcb& p) {
    row.Numbers(p.axis_forward, p.axis_strafe, p.axis_turn, p.axis_lean, p.body_yaw, p.lean, p.moving_ticks,
                p.character_class, p.voice, p.carried_weight, p.spawn_count, p.deferred_body, p.reload, p.recoil,
                p.aim_error, p.loud_ticks, p.hit_animation);
    row.Vector(p.eye_offset);
    row.Vector(p.previous_eyes);
    DescribeGun(row, p.gun, p);
}

void DescribePhysics(auto& row, VehicleDcb& v) {
    row.Numbers(v.lean_angle, v.overturned, v.wheels_off, v.long_drop, v.body_contact, v.wrecked, v.wheels_planted,
                v.traction, v.on_side, v.front_ticks, v.air_start_tick, v.bounce_energy, v.motion_latch_a,
                v.motion_latch_b, v.hand_brake_on, v.physics_init, v.ground_ticks, v.air_ticks, v.push_lock,
                v.bike_down, v.bike_fallen, v.bike_tilt, v.tilt_strength, v.lean_prev_angle, v.roll_countdown,
                v.lean_ramp_base, v.lean_prev_change, v.lean_ramp_span, v.boat_flags, v.spin_active, v.spin_start_tick,
                v.spin_ticks);
    float* quat[] = {&v.spin_quat.x, &v.spin_quat.y, &v.spin_quat.z, &v.spin_quat.w};
    for (size_t wheel = 0; wheel < 4; ++wheel) {
        WheelBounce& bounce = v.bounce[wheel];
        ImpulseSlot& impulse = v.impulses[wheel];
        row.Numbers(v.wheel_air[wheel], v.susp_comp[wheel], *quat[wheel]);
        row.Numbers(bounce.amplitude, bounce.travel_left, bounce.energy, bounce.spare, bounce.peak, bounce.phase);
        row.Numbers(impulse.strength, impulse.kind);
        row.Vector(impulse.direction);
    }
    row.Numbers(v.track_susp[0], v.track_susp[1]);
    for (FixedVec* vector : {&v.brake_axis, &v.travel_dir, &v.tilt_dir, &v.spin_matrix.t}) row.Vector(*vector);
    for (auto& line : v.spin_matrix.r) row.Numbers(line[0], line[1], line[2]);
}

void DescribeVehicle(auto& row, VehicleDcb& v) {
    row.Numbers(v.gun_seat, v.turret_yaw, v.turret_pitch, v.muzzle_rise, v.launch_ammo, v.respawns_left,
                v.abandon_ticks, v.steer_angle, v.wheel_spin, v.slip_spin, v.drive_accel, v.slide_tick, v.rotor_speed,
                v.rotor_angle, v.rotor_accel, v.track_phase[0], v.track_phase[1], v.ground_below, v.gun_pitch,
                v.landing_gear, v.effects_suppressed, v.wreck_started, v.died_in_water);
    row.Pose(v.home_pose);
    row.Object(v.home_parent);
    row.Pose(v.spawn_pose);
    row.Object(v.spawn_parent);
    Fixed none = 0;
    AiVehicleRecord* mind = v.vehicle_ai;
    row.Numbers(mind ? mind->speed : none, mind ? mind->side_speed : none);   // an evasion sets them only once
    DescribePhysics(row, v);
    DescribeGun(row, v.gun, v);
    DescribeGun(row, v.second_gun, v);
    bool burns = veh_Burns(&v);
    row.Number(burns);
    if (!row.RESTORES || !burns || !(v.flags & DCB_WRECK)) return;
    dcb_BuildMatrix(&v.matrix, &v);   // or it would burn where the mission has put it
    veh_StartFire(&v);
}

// It begins with the item's id: the index in the record is good only for the same "items.def".
void DescribeTail(auto& row, DCB& o, MissionAiRecord& ai) {
    int32_t id = o.item ? o.item->id : 0;
    row.Number(id);
    DescribeThing(row, o);
    if (PersonDcb* person = dcb_AsPerson(&o)) DescribePerson(row, *person);
    if (VehicleDcb* vehicle = dcb_AsVehicle(&o)) DescribeVehicle(row, *vehicle);
    if (MarkerDcb* marker = dcb_AsMarker(&o)) return row.Number(marker->completed);
    if (dcb_PoolOf(&o) != POOL_STATIC) DescribeRestOfAi(row, ai);
}

// --- Values that others use as an index

template <typename T> void Limit(T* value, int low, int high, T otherwise) {
    if (*value < low || *value > high) *value = otherwise;
}

void MakeSound(DCB* o) {
    o->name[std::size(o->name) - 1] = 0;
    Limit(&o->mission_group, 0, MISSION_GROUPS - 1, int16_t{0});
    for (int8_t* team : {&o->team, &o->original_team, &o->budget_team}) Limit(team, 0, 4, int8_t{0});
    Limit(&o->attachment, 0, ITEM_ATTACHMENTS, uint8_t{0});
    Limit(&o->ammo, 0, ammo_GetCount() - 1, 0);
    Limit(&o->killing_ammo, 0, ammo_GetCount() - 1, 0);
    Limit(&o->mount_kind, MOUNT_NONE, MOUNT_DRIVER_ONLY, int32_t{MOUNT_NONE});
    Limit(&o->scale, 0, 100 * FIXED_ONE, 0);
    if (PersonDcb* p = dcb_AsPerson(o)) {
        for (int32_t* state :
             {&p->body_state, &p->requested_body, &p->deferred_body, &p->forced_animation, &p->hit_animation})
            Limit(state, 0, ANIMATION_STATES - 1, 0);
        Limit(&p->character_class, 0, 9, 0);
    }
    if (MissionAiRecord* ai = o->ai) {
        ai->profile[std::size(ai->profile) - 1] = 0;
        Limit(&ai->route, 0, MISSION_ROUTES - 1, 0);
        Limit(&ai->alert, ALERT_GREEN, ALERT_RED, uint8_t{ALERT_GREEN});
        Limit(&ai->calm_alert, ALERT_GREEN, ALERT_RED, uint8_t{ALERT_GREEN});
        Limit(&ai->ammo, 0, ammo_GetCount() - 1, 0);
    }
}

// --- Matching what there is

bool IsSame(const DCB* o, const SavedObject& saved) { return o->item_index == saved.item_index && o->ssn == saved.ssn; }

// Nobody sits anywhere, without the ceremony of getting out.
void EmptySeats() {
    for (PersonDcb& person : dcb_People()) {
        if (!person.mounted_on) continue;
        if (person.parent == person.mounted_on) person.parent = nullptr;
        if (&person != player_Local) person.weapon = person.gun.weapon ? &person.gun : nullptr;
        person.mounted_on = nullptr;
        person.mount_kind = MOUNT_NONE;
        person.flags &= ~DCB_MOUNTED;
    }
    for (VehicleDcb& vehicle : dcb_Moving()) {
        vehicle.driver = nullptr;
        std::ranges::fill(vehicle.occupants, DCB_NONE);
        for (WeaponSlot* gun : {&vehicle.gun, &vehicle.second_gun}) gun->owner = nullptr, gun->saved_slot = nullptr;
    }
}

void Make(const SavedObject& saved, DCB* o) {
    // The server knows the player by this record. Their class may be another one than now.
    if (o == player_Local) return charattr_Wear(player_Local, saved.item_index);
    if (IsSame(o, saved)) return;
    MissionObjectRecord record;
    record.type = itm_Get(saved.item_index)->id;
    record.ssn = saved.ssn;
    FieldReader at(saved.record);
    FieldRow(at, 4).Vector(record.position);
    mission_SpawnInto(o, record);
}

void JoinSet(DCB* o, uint8_t before) {
    if (o->group == before) return;
    mission_ObjectSets.Remove(before, o);
    mission_ObjectSets.Add(o->group, o);
}

void Restore(const SavedObject& saved) {
    DCB* o = dcb_FromHandle(saved.handle);
    if (!o->item) return;
    FieldReader at(saved.record);
    DescribeObject(at, *o);
    if (PersonDcb* person = dcb_AsPerson(o))
        DescribePersonState(at, *person);
    else
        DescribeThingState(at, *o);
    uint32_t motion = 0;
    at.Number(MOTION_AT, motion);
    RestoreMotion(motion, o);
    if (o->flags & DCB_WRECK) attach_FreeLights(o);
    if (o->flags & DCB_DEAD && o->pending_husk) o->husk_model = std::exchange(o->pending_husk, nullptr);
    if (o->ai) DescribeAi(at, *o->ai);
    if (VehicleDcb* vehicle = dcb_AsVehicle(o); vehicle && vehicle->vehicle_ai)
        ai_LoadRecord(vehicle, saved.record.subspan<AI_SAVE_OFFSET, AI_SAVE_SIZE>());
    if (o->item->save) {
        SaveObjectRecord record;
        std::ranges::copy(saved.record, record.bytes.begin());
        o->item->save(o, &record, MODE_RESTORE);
        if (!o->item) return;   // a power-up without a definition
    }
    uint8_t group = o->group;
    MissionAiRecord none;
    FieldRow row{FieldReader(saved.tail)};
    DescribeTail(row, *o, o->ai ? *o->ai : none);
    JoinSet(o, group);
    MakeSound(o);
}

// What carries what must have an end.
void CutCircles() {
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC})
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* o = dcb_GetObject(pool, i);
            int steps = 0;
            for (const DCB* at = o->parent; at && steps < 20; at = at->parent) ++steps;
            if (steps == 20) o->parent = nullptr;
        }
}

}   // namespace

size_t save_TailSize(int pool) {
    static const std::array<size_t, POOL_WAYPOINTS> sizes = [] {
        std::array<size_t, POOL_WAYPOINTS> measured{};
        std::array<uint8_t, 4096> scratch;
        MissionAiRecord ai;
        for (int i = POOL_PEOPLE; i < POOL_WAYPOINTS; ++i) {
            FieldRow row{FieldWriter(scratch)};
            DescribeTail(row, *dcb_GetObject(i, 0), ai);
            measured[static_cast<size_t>(i)] = row.Position();
        }
        return measured;
    }();
    return sizes[static_cast<size_t>(pool)];
}

void save_WriteObject(DCB* o, std::span<uint8_t> record, std::span<uint8_t> tail) {
    FieldWriter at(record);
    at.Number(ITEM_AT, o->item ? o->item_index : 0);
    at.Object(HANDLE_AT, o);
    at.Number(REUSE_AT, o->reuse_key);
    FieldRow row{FieldWriter(tail)};
    if (!o->item) return;
    DescribeObject(at, *o);
    if (PersonDcb* person = dcb_AsPerson(o))
        DescribePersonState(at, *person);
    else
        DescribeThingState(at, *o);
    at.Number(MOTION_AT, CodeOfMotion(*o));
    MissionAiRecord none;
    if (o->ai) {
        DescribeAi(at, *o->ai);
        if (dcb_IsObject(o->ai->second_target)) o->ai->second_target = nullptr;
    }
    if (const VehicleDcb* vehicle = dcb_AsVehicle(o); vehicle && vehicle->vehicle_ai)
        ai_SaveRecord(record.subspan<AI_SAVE_OFFSET, AI_SAVE_SIZE>(), vehicle);
    if (o->item->save) {
        SaveObjectRecord filled;
        std::ranges::copy(record, filled.bytes.begin());
        o->item->save(o, &filled, MODE_SAVE);
        std::ranges::copy(filled.bytes, record.begin());
    }
    DescribeTail(row, *o, o->ai ? *o->ai : none);
}

// People and vehicles have handlers that rely on their pool's tail.
static bool FitsPool(int pool, const ItemDef& item) {
    if (item.kind == KIND_VEHICLE) return pool == POOL_MOVING;
    return (pool == POOL_PEOPLE) == (item.kind == KIND_PERSON);
}

bool save_ReadObject(int pool, std::span<const uint8_t> record, std::span<const uint8_t> tail, SavedObject* object) {
    FieldReader at(record);
    uint32_t handle = 0;
    at.Number(ITEM_AT, object->item_index);
    at.Number(HANDLE_AT, handle);
    at.Number(SSN_AT, object->ssn);
    at.Number(REUSE_AT, object->reuse_key);
    object->handle = static_cast<DcbHandle>(handle);
    object->record = record;
    object->tail = tail;
    if (handle >= DCB_NONE || handle >> 12 != static_cast<uint32_t>(pool) || !dcb_FromHandle(object->handle))
        return false;
    if (object->item_index == 0) return true;
    const ItemDef* item = itm_Get(object->item_index);
    int32_t id = 0;
    FieldReader(tail).Number(0, id);
    return item && item->id == id && FitsPool(pool, *item);
}

void save_MatchObjects(std::span<const SavedObject> objects) {
    EmptySeats();
    std::array<std::vector<const SavedObject*>, POOL_WAYPOINTS> wanted;
    for (size_t pool = 0; pool < wanted.size(); ++pool) {
        wanted[pool].resize(static_cast<size_t>(dcb_Pools[pool].capacity));
        for (const SavedObject& saved : objects)
            if (saved.handle >> 12 == static_cast<int>(pool)) wanted[pool][saved.handle & 0xFFF] = &saved;
    }
    for (int pool = POOL_PEOPLE; pool < POOL_WAYPOINTS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* o = dcb_GetObject(pool, i);
            const SavedObject* saved = wanted[static_cast<size_t>(pool)][static_cast<size_t>(i)];
            bool stays = saved ? saved->item_index && IsSame(o, *saved) : pool == POOL_MARKERS;
            if (pool == POOL_MARKERS) ptl_KillEffect(std::exchange(o->effect, {}));   // the fresh start's
            if (stays || o == player_Local) continue;
            if (o->item) dcb_KillObject(o);
            o->item_index = 0;
            o->reuse_key = saved && !saved->item_index ? saved->reuse_key : 0;
        }
    for (const SavedObject& saved : objects) {
        dcb_ClaimHandle(saved.handle);
        if (saved.item_index) Make(saved, dcb_FromHandle(saved.handle));
    }
}

void save_RestoreObjects(std::span<const SavedObject> objects) {
    for (const SavedObject& saved : objects)
        if (saved.item_index) Restore(saved);
    CutCircles();
    dcb_ForgetLookups();
}

// Sitting down moves and turns a person as if they had just come. They have sat there for a while.
static void SitDown(PersonDcb* person, VehicleDcb* mount) {
    PersonDcb before = *person;
    person->mounted_on = nullptr;
    person->mount_kind = MOUNT_NONE;
    bool fires = before.mount_kind == MOUNT_GUNNER || before.mount_kind == MOUNT_DRIVER;
    WeaponSlot* gun = fires && wpn_CarriesGun(mount) ? wpn_GetVehicleWeaponState(mount) : nullptr;
    if (gun && gun->weapon) {   // in their hands already: no weapon is put away for it now
        gun->saved_slot = person->weapon;
        person->weapon = gun;
    }
    bool seated = mount->item && before.seat &&
                  (before.mount_kind == MOUNT_GUNNER ? wpn_MountGun(person, mount, before.seat, /*force=*/true)
                                                     : veh_AssignSeat(person, mount, before.seat, before.mount_kind));
    if (!seated) {
        person->weapon = before.weapon;
        person->flags &= ~DCB_MOUNTED;
        return;
    }
    person->pose = before.pose;
    person->previous = before.previous;
    person->velocity = before.velocity;
    person->control = before.control;
    person->lean = before.lean;
    person->flags = before.flags & ~DCB_NO_OPTICS;
    bool aboard = obj_IsVehicle(mount) || obj_IsVehicle(mount->parent);
    if (person == player_Local) inp_SetMode(aboard ? MODE_TANK : MODE_TROOP);
}

void save_RestoreSeats() {
    for (PersonDcb& person : dcb_People()) {
        if (!person.item || !person.mounted_on) continue;
        if (VehicleDcb* mount = dcb_AsVehicle(person.mounted_on); mount && person.mount_kind != MOUNT_NONE)
            SitDown(&person, mount);
        else
            person.mounted_on = nullptr;
    }
}

static void FindSupport(DCB* o) {
    FixedPose pose = o->pose;
    sim_UpdateSupport(o);
    o->pose = pose;
}

void save_SettleObjects() {
    for (int pool : {POOL_STATIC, POOL_MARKERS, POOL_MOVING})
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* o = dcb_GetObject(pool, i);
            if (!o->item) continue;
            dcb_BuildMatrix(&o->matrix, o);
            glass_MarkBroken(o, /*breaks=*/0);   // marks are not saved
        }
    sim_ResetProximity();
    for (VehicleDcb& thing : dcb_Moving())
        if (thing.item && !thing.parent) FindSupport(&thing);
    soldier_RestoreMinds();
    for (PersonDcb& person : dcb_People()) {
        if (!person.item) continue;
        if (!person.mounted_on) FindSupport(&person);
        if (person.body_channel) animmap_SetAnimation(person.body_channel, person.body_state);
        sim_SettleAnimation(&person);
    }
}

// --- Slots

void save_WriteSlot(WeaponSlot* slot, std::span<uint8_t> record) {
    FieldRow row{FieldWriter(record)};
    DescribeSlot(row, *slot);
    row.Object(slot->owner);
}

void save_RestoreSlot(std::span<const uint8_t> record, WeaponSlot* slot, DCB* owner) {
    FieldRow row{FieldReader(record)};
    RestoreSlot(row, slot, owner);
    slot->owner = owner;
}
