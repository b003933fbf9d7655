// The starter mission through everything that one can look through, and as the wounded and the dead see it.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "gfx/image/image.h"
#include "render/frame/snapshot.h"
#include "support/game.h"
#include "world/env/daytime.h"
#include "world/models/animmap.h"
#include "world/models/animstates.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

namespace {

struct Place {
    float x = -75, y = -60, heading = 40, pitch = 0, hour = 9.5f;
};

template <class F>
Picture Look(const Place& at, F&& change, int width = 1024, int height = 768, const GameSettings& settings = {}) {
    PlayedGame game("island.bms", width, height, false, settings);
    if (!game.ok) return Picture(1, 1);
    game.SetHour(at.hour);
    game.Place(at.x, at.y, at.heading, at.pitch);
    game.Play(20);
    change(game);
    return game.Draw();
}

auto Aiming(const char* weapon, bool nightVision = false) {
    return [=](PlayedGame& game) {
        if (nightVision) game.Press(ACTION_NIGHT_VISION);
        game.Aim(weapon);
    };
}

void TakeBinoculars(PlayedGame& game) { game.Press(ACTION_BINOCULARS), game.Play(2); }

}   // namespace

SHOT(view_binoculars) { return Look({}, TakeBinoculars); }
SHOT(view_scope) { return Look({}, Aiming("WPN_M4AUTO")); }
SHOT(view_sights) { return Look({}, Aiming("WPN_CARBINE")); }
SHOT(view_inset) { return Look({}, Aiming("WPN_SCOUT")); }
SHOT(view_thermal) { return Look({}, Aiming("WPN_THERMAL")); }
SHOT(view_thermal_lowered) {
    return Look({}, [](PlayedGame& game) { game.TakeRifle("WPN_THERMAL"); });
}
SHOT(view_monitor) { return Look({}, Aiming("WPN_CAMERA")); }
SHOT(view_wide_scope) { return Look({}, Aiming("WPN_M4AUTO"), 1280, 720); }
SHOT(view_wide_inset) { return Look({}, Aiming("WPN_SCOUT"), 1280, 720); }
SHOT(view_wide_binoculars) { return Look({}, TakeBinoculars, 1280, 720); }
SHOT(view_wide_sights) { return Look({}, Aiming("WPN_CARBINE"), 1280, 720); }
SHOT(view_tall_binoculars) { return Look({}, TakeBinoculars, 1280, 1024); }
SHOT(view_tall_scope) { return Look({}, Aiming("WPN_M4AUTO"), 600, 800); }
SHOT(view_night_sights) { return Look({.hour = 23}, Aiming("WPN_CARBINE", true)); }

SHOT(view_night_vision) {
    return Look({.hour = 23}, [](PlayedGame& game) {
        game.Press(ACTION_NIGHT_VISION);
        for (int i = 0; i < 2; ++i) game.Press(ACTION_NVG_GAIN_UP);
    });
}
SHOT(view_night_scope) { return Look({.hour = 23}, Aiming("WPN_M4AUTO", true)); }
SHOT(view_night_binoculars) {
    return Look({.hour = 23}, [](PlayedGame& game) {
        game.Press(ACTION_NIGHT_VISION);
        game.Press(ACTION_BINOCULARS);
        game.Play(2);
    });
}
SHOT(view_hurt) {
    return Look({}, [](PlayedGame& game) {
        player_OnHitFeedback(nullptr, {});
        player_OnHitFeedback(nullptr, {});
        game.Play(40);
    });
}
SHOT(view_dead) {
    return Look({}, [](PlayedGame& game) {
        auto isGuard = [&](const PersonDcb& person) { return person.item_index && &person != game.player; };
        PersonDcb& killer = *std::ranges::find_if(dcb_People(), isGuard);
        FixedPose side = game.player->pose;
        side.yaw += ANGLE_QUARTER;
        FixedVec at = math_PointAhead(side, 15 * FIXED_ONE);
        at.z = polytrn_GetGroundHeight(at.x, at.y);
        killer.pose = killer.previous = {at, game.player->pose.yaw - ANGLE_QUARTER, 0, 0};
        killer.flags &= ~DCB_MATRIX_SET;
        game.Draw();
        game.player->killer = &killer;
        person_Hurt(game.player, 10000, ANIM_DEATH_BULLET);
        game.Play(150);
        for (int i = 0; i < 2; ++i) game.Draw();   // the shadow follows a few frames behind
    });
}
SHOT(view_waypoint) {
    return Look({}, [](PlayedGame& game) {
        FixedVec at = math_PointAhead(game.player->pose, 30 * FIXED_ONE);
        player_ReceiveWaypoint(at.x, at.y, "Meet here", game.player);
    });
}
SHOT(view_by_night) {
    return Look({.hour = 23}, [](PlayedGame&) {});
}

// The guards in the meadow, so far ahead of the player: one lies, one crouches.
static void HideGuards(PlayedGame& game, float ahead) {
    int count = 0;
    for (PersonDcb& guard : dcb_People()) {
        if (!guard.item_index || &guard == game.player || count == 2) continue;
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
// No plants are drawn so far away: whoever they would hide has the ground's colour.
SHOT(view_in_far_grass) {
    return Look({.pitch = -5}, [](PlayedGame& game) {
        game.Aim("WPN_M4AUTO");
        HideGuards(game, 5);
        FixedPose& pose = game.player->pose;   // as from a roof
        pose.position = math_PointAhead(pose, -40 * FIXED_ONE) - FixedVec{0, 0, FIXED_ONE};
        game.player->previous = pose;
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
// Night vision without pixel shaders, goggles above and scope below: with three textures, two, and no dot product.
SHOT(view_simple_night) {
    Picture sheet(3 * 512, 2 * 384);
    for (int column = 0; column < 3; ++column) {
        GameSettings settings;
        settings.shader_usage_level = 0;
        settings.texture_usage_level = 2 - column;
        auto both = [&](PlayedGame& game) {
            game.Press(ACTION_NIGHT_VISION);
            sheet_Put(&sheet, game.Draw(), column * 512, 0);
            game.Aim("WPN_M4AUTO");
        };
        sheet_Put(&sheet, Look({.hour = 23}, both, 512, 384, settings), column * 512, 384);
    }
    return sheet;
}

// With all that a good graphics card starts with, the glow among it.
template <class F> static Picture LookAtBest(const Place& at, F&& change, int antialiasing = 0) {
    GameSettings s;
    s.terrain_polydetail = s.terrain_texdetail = s.object_polydetail = s.object_texdetail = 3;
    s.water_quality = s.shadow_quality = s.texfilter_level = s.fbeffects_level = 3;
    s.shader_usage_level = 2;
    s.antialias_mode = antialiasing;
    return Look(at, change, 1024, 768, s);
}
static void GoToLantern(PlayedGame& game) { game.PlaceAt(254, -5, 1, -8, 8), game.Play(10); }
SHOT(view_glow) { return LookAtBest({.hour = 23}, GoToLantern); }
SHOT(view_glow_antialiased) { return LookAtBest({.hour = 23}, GoToLantern, 2); }
SHOT(view_best) {
    return LookAtBest({}, [](PlayedGame&) {});
}
SHOT(view_best_water) {
    return LookAtBest({-178, -140, 55, -4, 16.5f}, [](PlayedGame&) {});
}
static void FaceSun(PlayedGame& game, float aside) {
    Vec3 sun = env_GetSunDirection();
    game.Place(-165, -112, std::atan2(-sun.x, sun.z) * 57.29578f + aside, 0);
    game.Play(2);
}
SHOT(view_best_sun) {
    return LookAtBest({.hour = 17}, [](PlayedGame& game) { FaceSun(game, 0); });
}
SHOT(view_best_inset) {
    return LookAtBest({.hour = 17}, [](PlayedGame& game) { FaceSun(game, 25), game.Aim("WPN_SCOUT"); });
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
