#include "render/frame/view.h"
#include "cine/player.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "game/game.h"
#include "game/settings/settings.h"
#include "net/client/client.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "render/optics/optics.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <utility>

static constexpr uint32_t MAP_NO_TERRAIN = 0x10;
static constexpr Fixed SIGHTS = 80 << 16, BINOCULARS = 20 << 16;   // degrees

// The room volumes that the player stands in switch ground, sky and water off: a cellar shows none.
static int FlagsOfRooms(const DCB& player) {
    uint32_t flags = 0;
    for (RoomRef reference : player.rooms) {
        const DCB* building = reference ? dcb_RoomBuilding(reference) : nullptr;
        const GpmModel* model = building ? sim_GetShownModel(building) : nullptr;
        auto room = static_cast<size_t>(dcb_RoomNumber(reference));
        if (!model || room >= model->collision.objects.size()) continue;
        int volume = model->collision.objects[room].roomVolume;
        if (volume >= 0) flags |= model->collision.volumes[static_cast<size_t>(volume)].extra;
    }
    return static_cast<int>(flags & (RENDER_NO_TERRAIN | RENDER_NO_SKY | RENDER_NO_WATER));
}

static void ChooseSurroundings(FrameView* view) {
    render_Flags = cam_View.free ? 0 : FlagsOfRooms(*player_Local);
    if (mission_Header.map_flags & MAP_NO_TERRAIN) render_Flags |= RENDER_NO_TERRAIN;
    bool above = envState.waterLevel == 0 || render_Camera.view.pose.position.z > envState.waterLevel;   // a frame ago
    view->terrain = !(render_Flags & RENDER_NO_TERRAIN);
    view->sky = !(render_Flags & RENDER_NO_SKY) && above;
}

static void ChooseCamera() {
    if (cam_View.free) return;
    if (spectator_State.allowed) return spectator_AimCamera();
    const PersonDcb& player = *player_Local;
    bool drives = player.mount_kind == MOUNT_DRIVER || player.mount_kind == MOUNT_DRIVER_ONLY;
    int mode = game_Session.outside_view && drives ? CAMERA_CHASE : CAMERA_EYES;
    bool awaitsHisPlace = client_State.choosing_insertion && player.mount_kind == MOUNT_NONE;
    // Who fired is known two ticks later, and may want another place for the camera. Until then it holds still.
    bool dead = player.flags & DCB_DEAD, fallen = dead && game_TickCount - player.death_tick > 2;
    if (dead && !fallen && !awaitsHisPlace && cam_View.target == player_Local) return;
    if (fallen || awaitsHisPlace)
        mode = CAMERA_DEAD;
    else if (game_Role.network_game && game_Match.mpattrib & RULE_OWN_EYES)
        mode = CAMERA_EYES;
    if (cam_View.target != player_Local || cam_View.mode != mode) cam_SetTarget(player_Local, mode);
}

static void ChooseOptics(FrameView* view) {
    view->binoculars = player_State.binoculars;
    bool ownEyes = view->spectating ? spectator_State.mode == SPECTATE_FREE : cam_View.mode == CAMERA_EYES;
    view->night = player_State.night_vision && ownEyes && !cam_View.free;
    if (view->spectating || !render_IsViewingThroughOptics()) return;
    if (player_GetScopedZoom()) (player_IsInsetWeapon() ? view->inset : view->scope) = true;
    view->sight = player_GetSightedZoom();
    view->thermal = player_IsThermalWeapon();
    view->monitor = player_IsMonitorWeapon();
    if (player_IsNoCardSwitchWeapon()) view->scope = view->sight = false;
}

void view_FollowZeroing(FixedPose* pose) {
    const WeaponSlot* slot = player_Slot();
    if (!slot) return;
    pose->pitch -= slot->zero_elevation;
    pose->yaw += slot->parallax;
}

// Binoculars sway; each time they are raised, in another direction.
static void Sway(FixedPose* pose) {
    const FixedVec& sway = player_State.sway;
    static bool started = false;
    if (!std::exchange(started, player_State.binoculars) && player_State.binoculars) player_RandomSway();
    if (!player_State.binoculars) return;
    pose->yaw += sway.x;
    pose->pitch += sway.y;
}

static void ChooseFieldOfView(FrameView* view) {
    Sway(&view->pose);
    int magnification = std::max(player_GetScopeMag(), 1);
    view->fov = envState.FOV.current;
    if (view->binoculars) {
        view->fov = BINOCULARS;
    } else if (view->sight || view->scope) {
        view->fov = (view->sight ? SIGHTS : view->fov) / magnification;
        view_FollowZeroing(&view->pose);
    }
}

FrameView view_ChooseCinematic() {
    FrameView view{.cinematic = true};
    ChooseSurroundings(&view);
    ChooseCamera();
    cam_UpdateView();
    view.pose = cam_View.pose;
    view.fov = cine_Player.fov;
    view.weapon = cam_View.target == player_Local && cam_View.mode == CAMERA_EYES && !player_IsViewThroughOptics();
    return view;
}

FrameView view_Choose() {
    FrameView view;
    view.spectating = spectator_State.allowed;
    ChooseSurroundings(&view);
    ChooseCamera();
    ChooseOptics(&view);
    view.weapon = !view.spectating && cam_View.target == player_Local && cam_View.mode == CAMERA_EYES &&
                  !cam_View.free && !view.scope && !view.sight && !view.binoculars && !cine_Player.editing;
    cam_UpdateView();
    view.pose = cam_View.pose;
    ChooseFieldOfView(&view);
    return view;
}
