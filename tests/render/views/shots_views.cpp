// The starter mission through everything that one can look through, and as the wounded and the dead see it.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "gfx/image/image.h"
#include "render/frame/snapshot.h"
#include "render/models/animmap.h"
#include "support/game.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/person.h"
#include "worldrender/env/daytime.h"
#include "worldrender/terrain/ground.h"
#include <algorithm>
#include <cmath>

namespace {

struct Place {
    float x = -75, y = -60, heading = 40, pitch = 0, hour = 9.5f;
};

template <class F> Picture Look(const Place& at, F&& change, int width = 1024, int height = 768) {
    PlayedGame game("island.bms", width, height);
    if (!game.ok) return Picture(1, 1);
    game.SetHour(at.hour);
    game.Place(at.x, at.y, at.heading, at.pitch);
    game.Play(20);
    change(game);
    return game.Draw();
}

// The weapon in hand, with a scope of these kinds at the eye.
void TakeScope(PlayedGame& game, uint32_t flags1, uint32_t flags2, int magnification) {
    WeaponDef* weapon = player_Weapon();
    if (!weapon) return;
    weapon->flags1 = (weapon->flags1 & ~(WF_SCOPED | WF_SIGHTED | WF_NO_CARD_SWITCH)) | flags1;
    weapon->flags2 |= flags2;
    weapon->mag_max = magnification;
    player_Slot()->magnification = magnification;
    player_State.zoomed = true;
    player_State.zoom = {};
    (void)game;
}

}   // namespace

SHOT(view_binoculars) {
    return Look({}, [](PlayedGame& game) { game.Play(2, {}), game.Press(ACTION_BINOCULARS), game.Play(2); });
}
SHOT(view_scope) {
    return Look({}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, 0, 4); });
}
SHOT(view_inset) {
    return Look({}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, WF2_INSET, 4); });
}
SHOT(view_wide_scope) {
    return Look(
        {}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, 0, 4); }, 1280, 720);
}
SHOT(view_wide_inset) {
    return Look(
        {}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, WF2_INSET, 4); }, 1280, 720);
}
SHOT(view_wide_binoculars) {
    return Look(
        {}, [](PlayedGame& game) { game.Press(ACTION_BINOCULARS), game.Play(2); }, 1280, 720);
}
// Sights with a picture of their own, as wide as high.
static void TakeSights(PlayedGame& game) {
    TakeScope(game, WF_SIGHTED, 0, 2);
    WeaponDef* weapon = player_Weapon();
    if (!weapon) return;
    weapon->sights[0] = {
        .image = {.file = "BinoCH.tga"}, .material_mode = 0x631, .x = 312, .y = 184, .w = 400, .h = 400};
    weapon->sights_count = 1;
}
SHOT(view_wide_sights) { return Look({}, TakeSights, 1280, 720); }
SHOT(view_night_sights) {
    return Look({.hour = 23}, [](PlayedGame& game) { game.Press(ACTION_NIGHT_VISION), TakeSights(game); });
}
SHOT(view_thermal) {
    return Look({}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, WF2_THERMAL, 2); });
}
SHOT(view_monitor) {
    return Look({}, [](PlayedGame& game) { TakeScope(game, WF_SCOPED, WF2_MONITOR, 2); });
}

SHOT(view_night_vision) {
    return Look({.hour = 23}, [](PlayedGame& game) {
        game.Press(ACTION_NIGHT_VISION);
        for (int i = 0; i < 2; ++i) game.Press(ACTION_NVG_GAIN_UP);
    });
}
SHOT(view_night_scope) {
    return Look({.hour = 23}, [](PlayedGame& game) {
        game.Press(ACTION_NIGHT_VISION);
        TakeScope(game, WF_SCOPED, 0, 4);
    });
}
SHOT(view_night_binoculars) {
    return Look({.hour = 23}, [](PlayedGame& game) {
        game.Press(ACTION_NIGHT_VISION);
        game.Press(ACTION_BINOCULARS);
        game.Play(2);
    });
}
SHOT(view_hurt) {
    return Look({}, [](PlayedGame& game) {
        player_FeelHit();
        player_FeelHit();
        game.Play(40);
    });
}
SHOT(view_dead) {
    return Look({}, [](PlayedGame& game) {
        game.Draw();   // the camera stays where the eyes were
        person_Hurt(game.player, 10000, ANIM_DEATH_BULLET);
        game.Play(150);
        for (int i = 0; i < 2; ++i) game.Draw();   // his shadow follows a few frames behind
    });
}
SHOT(view_by_night) {
    return Look({.hour = 23}, [](PlayedGame&) {});
}

// The guards in the meadow, so far ahead of the player: one lies, one crouches.
static void HideGuards(PlayedGame& game, float ahead) {
    int count = 0;
    for (PersonDcb& guard : dcb_People()) {
        if (!guard.item_index || &guard == game.player) continue;
        bool lies = count++ == 0;
        FixedVec at = math_PointAhead(game.player->pose, math_ToFixed(ahead));
        at.y += lies ? FIXED_ONE : -FIXED_ONE;
        at.z = polytrn_GetGroundHeight(at.x, at.y);
        guard.pose = guard.previous = {at, game.player->pose.yaw + ANGLE_QUARTER, 0, 0};
        guard.body_yaw = guard.pose.yaw;
        guard.flags &= ~DCB_MATRIX_SET;
        guard.control = lies ? CONTROL_PRONE : CONTROL_CROUCH;
        guard.requested_body = lies ? ANIM_IDLE_PRONE : ANIM_IDLE_CROUCH;
        for (int tick = 0; tick < 60; ++tick) animmap_AdvanceObject(nullptr, &guard);
    }
}
SHOT(view_in_grass) {
    return Look({.pitch = -8}, [](PlayedGame& game) { HideGuards(game, 5); });
}
// No plants are drawn so far away: where they would hide somebody, he has the ground's colour.
SHOT(view_in_far_grass) {
    return Look({.pitch = -5}, [](PlayedGame& game) {
        HideGuards(game, 0);
        FixedPose& pose = game.player->pose;   // as from a roof
        pose.position = math_PointAhead(pose, -45 * FIXED_ONE) - FixedVec{0, 0, FIXED_ONE};
        game.player->previous = pose;
        TakeScope(game, WF_SCOPED, 0, 8);
    });
}

// A house of two rooms, each with a lamp.
constexpr int HOUSE = 200;
SHOT(view_room) {
    return Look({}, [](PlayedGame& game) { game.PlaceAt(HOUSE, -1.9f, -2.4f, 40), game.Play(10); });
}
SHOT(view_into_room) {
    return Look({}, [](PlayedGame& game) {
        obj_OperateDoor(game.FindStatic(HOUSE), EVENT_DOOR_OPEN);
        game.PlaceAt(HOUSE, 5.5f, -1, 175);
        game.Play(150);
    });
}
SHOT(view_lamp) {
    return Look({.hour = 22}, [](PlayedGame& game) { game.PlaceAt(HOUSE, 8, -3.5f, 170), game.Play(10); });
}
// The glare lies over all that stands before the sun.
SHOT(view_into_sun) {
    return Look({.hour = 8}, [](PlayedGame& game) {
        Vec3 sun = env_GetSunDirection();
        constexpr float DEGREES = 57.29578f;
        game.Place(-165, -112, std::atan2(-sun.x, sun.z) * DEGREES, std::asin(sun.y) * DEGREES - 12);
        game.Play(2);
        for (int i = 0; i < 10; ++i) game.Draw();   // it grows by and by
    });
}
SHOT(view_above_water) {
    return Look({-178, -140, 55, -4, 16.5f}, [](PlayedGame&) {});
}
SHOT(view_under_water) {
    return Look({.hour = 13}, [](PlayedGame& game) { game.Place(-120, -150, 80, 12), game.Play(30); });
}
// What lies beside a saved game.
SHOT(view_saved) {
    Picture picture(128, 128);
    Look({-44, -44, 70, 2}, [&](PlayedGame& game) { game.Draw(), render_WriteSnapshotPCX("slot1.bmx"); });
    GImageRecord image;
    if (ImportPCXFromDisk32(&image, "slot1.pcx") == 0)
        std::copy_n(image.pixels.get(), 128 * 128, picture.pixels.begin());
    return picture;
}
