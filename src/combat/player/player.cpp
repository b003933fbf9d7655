#include "combat/player/player.h"
#include "combat/player/aim/aim.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/input/commands.h"
#include "combat/player/input/controls.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "core/log/log.h"
#include "game/game.h"
#include "hud/markers.h"
#include "hud/overlays/tips.h"
#include "net/session/session.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cstring>
#include <span>
#include <vector>

LocalPlayer player_State;

// Weapons by name: the next mission reads its weapons anew.
static struct {
    struct Weapon {
        std::string name;
        WeaponSlot slot;
    };
    std::vector<Weapon> weapons;
    AmmoPools rounds;
    int selected = 0;
} kept;

void player_SaveSlots() {
    if (!player_State.slots || !player_Local) return;
    kept.weapons.clear();
    for (const WeaponSlot& slot : std::span(player_State.slots, WEAPON_SLOTS))
        if (slot.weapon) kept.weapons.push_back({slot.weapon->name, slot});
    kept.rounds = *wpn_PoolsOf(player_Local);
    kept.selected = player_State.selected;
}

static void GiveBackKept(PersonDcb* person) {
    for (const auto& [name, old] : kept.weapons) {
        WeaponDef* weapon = wpn_GetDefByName(name);
        WeaponSlot* slot = weapon ? wpn_InitSlotForDef(player_State.slots, weapon, person) : nullptr;
        if (!slot) continue;
        slot->loaded = old.loaded;
        slot->magnification = wpn_ClampMagnification(weapon, person, old.magnification);
    }
    *wpn_PoolsOf(person) = kept.rounds;
}

PersonDcb* player_FindLocalObject() {
    int connection = net_GetConnectionId();
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.flags & DCB_PLAYER && person.connection == connection) return &person;
    return nullptr;
}

static void TakeIdentity(PersonDcb* person) {
    size_t side = person->team == 2 || person->team == 4;
    person->character_class = game_Start.character_class[side];
    person->voice = game_Start.voice[side];
    if (!game_Start.player_name.empty()) {
        std::memset(person->name, 0, sizeof person->name);
        game_Start.player_name.copy(person->name, sizeof person->name - 1);
    }
    wpn_TakeInHand(person, /*slot=*/nullptr);
    person->eye_offset = {0, 0, 45875};   // 0.7 m, until the simulation has measured the stance
}

// Only now do difficulty and class apply to them. A mission may start them wounded.
static void TakeHealth(PersonDcb* person) {
    dcb_SetFullHealth(person);
    float share = mission_Header.player_value;
    if (share > 0 && share < 1) person->health = static_cast<int16_t>(std::max(person->health * share, 1.0f));
}

static void TakeWeapons(PersonDcb* person, bool keepNetSlots) {
    LocalPlayer& p = player_State;
    p.slots = server_GetSlotWeapons(person);
    if (!p.slots) {
        p.slots = p.own_slots.data();
        err_Log("player_initPlayer: not using net weapon slots");
    }
    int number = FIRST_WEAPON_SLOT;
    mainmenu_UnpackLoadout(&p.loadout, game_Start.loadout);
    wpn_ClearSlots(p.slots, person);
    if (game_Options.keep_weapons && !kept.weapons.empty()) {
        GiveBackKept(person);
        number = kept.selected;
    } else {
        wpnslots_loadall(p.slots, person, p.loadout);
        player_ResetAmmo(person);
        ServerPlayerSlot* slot = server_FindSlotByDcb(person);
        if (slot && !game_Role.network_game && !keepNetSlots) server_ReloadSlotWeapons(slot);
        err_Log("player_initplayer: loading all weapons for dev");
    }
    player_SetCurrentSlot(number);
    player_ResetZoom();
}

bool player_initPlayer(bool keepNetSlots) {
    player_State = {};
    player_Controls = {};
    player_Goals = {};
    player_ResetAim();
    wpn_LocalPools = {};
    player_Local = player_FindLocalObject();
    if (!player_Local) {
        log_Problem("Could not find player dcb in list of dcbs sent from the server!");
        return false;
    }
    player_State.night_vision = mission_Header.map_flags & MAP_NIGHT_VISION;
    TakeIdentity(player_Local);
    if (!game_Role.network_game) TakeHealth(player_Local);
    TakeWeapons(player_Local, keepNetSlots);
    player_Local->flags &= ~DCB_DEAD;
    if (game_Role.client) player_Local->flags &= ~DCB_HIDDEN;   // nobody plays on a dedicated server
    if (WeaponSlot* slot = player_Slot()) wpn_SetCrosshair(slot, &slot->weapon->crosshair);
    return true;
}

// What one asks for, and what one gets: nobody runs with binoculars at their eyes.
static void HoldBinoculars() {
    LocalPlayer& p = player_State;
    if (p.binoculars_asked != p.binoculars_before)
        mrclippy_OnEvent(p.binoculars_asked ? TIP_BINOCULARS_ON : TIP_BINOCULARS_OFF);
    p.binoculars_before = p.binoculars_asked;
    bool outside = cam_View.mode == CAMERA_CHASE;   // they see their vehicle, not what they hold
    bool blocked = outside || player_Local->flags & (DCB_DEAD | DCB_NO_OPTICS) || game_IsPaused() ||
                   player_Controls.bits & INPUT_MOVES;
    p.binoculars = p.binoculars_asked && !blocked;
}

static DirMarkerKind MarkerKindOf(const DCB* attacker) {
    if (attacker == player_Local) return MARKER_OWN_HURT;
    const VehicleDcb* vehicle = dcb_AsVehicle(attacker);
    const PersonDcb* person = dcb_AsPerson(vehicle ? vehicle->driver : attacker);
    return person && person->character_class == CHARACTER_SNIPER ? MARKER_SNIPER_HURT : MARKER_HURT;
}

static constexpr int HIT_AND_WOUND = TICKS_PER_SECOND / 2;   // between the two, on a slow line

static void MarkAttacker() {
    hud_AddDirMarker(player_State.attacker, player_State.hit_from, MarkerKindOf(player_State.attacker));
}

void player_FeelWound() {
    constexpr int32_t BLINK = 40960;   // dark for a tick, and light again after four more
    player_State.wound_ticks = HIT_AND_WOUND;
    if (player_State.hit_ticks) MarkAttacker();
    if (!player_State.hurt) {   // they have to see who goes on shooting
        envState.blackout = BLINK;
        envState.blackoutDecay = BLINK / 5;
    }
    player_State.hurt = std::min(player_State.hurt + 120, 255);
}

void player_OnHitFeedback(const DCB* attacker, FixedVec source) {
    if (!player_Local) return;
    player_State.attacker = attacker;
    player_State.hit_from = source;
    player_State.hit_ticks = HIT_AND_WOUND;
    if (game_Role.host)
        player_FeelWound();
    else if (player_State.wound_ticks)
        MarkAttacker();
}

static void RecoverSight() {
    LocalPlayer& p = player_State;
    p.flash = std::max(p.flash - 4, 0);
    p.hurt = std::max(p.hurt - 2, 0);
    p.fade = std::max(p.fade - 1, 0);
    p.hit_ticks = std::max(p.hit_ticks - 1, 0);
    p.wound_ticks = std::max(p.wound_ticks - 1, 0);
}

void player_UpdateFrame() {
    if (!player_Local) return;
    RecoverSight();
    HoldBinoculars();
    player_TickThrow();
    player_TickPoses();
    player_UpdateGoal();
    ctrlramp_Tick();
    player_UpdateAim();
}

void player_EyeOrigin(const DCB* object, FixedPose* out) {
    *out = object->pose;
    if (const PersonDcb* person = dcb_AsPerson(object)) out->position = out->position + person->eye_offset;
}
