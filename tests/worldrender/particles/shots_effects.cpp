// Particles, trails and weather in the starter mission.
#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/ghw/frame/scene.h"
#include "hud/hud.h"
#include "hud/overlays/tips.h"
#include "render/screen/screen.h"
#include "scenes.h"
#include "shell/loop/gameloop.h"
#include "world/objects/dcb/pools.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/defs/keys.h"
#include "worldrender/particles/stock.h"

namespace {

constexpr int WIDTH = 800, HEIGHT = 600;

// The exposure and the rooms in view follow the frames.
void Settle(PlayedGame& game, int ticks) {
    constexpr int BETWEEN_FRAMES = 60;
    // Settle(200) goes in rounds of 60, 60, 60 and 20 ticks, with one frame drawn after the first
    // tick of each, so the ticks add up to exactly 200.
    for (; ticks > 0; ticks -= BETWEEN_FRAMES) {
        game.Play(1);
        Sniper_Draw();
        game.Play(std::min(ticks, BETWEEN_FRAMES) - 1);
    }
}

// As the running game draws it, a tick after the last frame: rain is as long as it fell in between.
Picture NextFrame(PlayedGame& game) {
    // Supplies the size and the frame before; its pixels are overwritten by those of the second
    // frame.
    Picture picture = game.Draw();
    game.Play(1);
    Sniper_Draw();
    GpuRect all{0, 0, picture.width, picture.height};
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

// Two pictures side by side, or four in a square. The scene is told which one it is at.
Picture Views(int count, auto scene, bool firstStart = false) {
    // One game serves all views of a sheet. What a scene leaves behind, such as the hour, effects
    // or goggles, is still there for the next view, and several scenes build on that.
    PlayedGame game("island.bms", WIDTH, HEIGHT, firstStart, test_AllEffectsOn());
    if (!game.ok) return Picture(1, 1);
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    hud_SetDisplayFlags(0);
    game.SetHour(10);
    Settle(game, 200);
    int width = scr_Main.width, height = scr_Main.height;   // a first start chooses its own
    // Rounds up to whole rows: two views take one row, four take two.
    Picture sheet(2 * width, (count + 1) / 2 * height);
    for (int i = 0; i < count; ++i) {
        scene(game, i);
        mrclippy_Reset(/*clearCounters=*/false);
        sheet_Put(&sheet, envState.Rain.current ? NextFrame(game) : game.Draw(), i % 2 * width, i / 2 * height);
    }
    return sheet;
}

void Fires(PlayedGame& game, int view) {
    // The same place as view 0, but at night.
    if (view == 3) game.SetHour(22.5f);
    if (view == 0 || view == 3) game.PlaceAt(CAMP_FIRE_SSN, -1.5f, -3.6f, 72, -8);
    if (view == 1) game.Place(-30, -22, 150, 6);
    if (view == 2) game.PlaceAt(STOVE_SSN, 1.5f, -1.2f, 145, -28);
    Settle(game, 300);
}

void BlendModes(PlayedGame& game, int view) {
    // Definitions stay loaded, so the first view makes them for all four.
    if (view == 0) {
        game.Place(20, -70, 0, 4);
        for (int mode = 0; mode < PTL_BLEND_MODES; ++mode) {
            // The name of the blend mode serves three times: for the definition, for its effect
            // and as the keyword after the picture.
            std::string name = PTL_BLEND_NAMES[mode];
            const char* picture = mode == PTL_ADDITIVE || mode == PTL_MOD || mode == PTL_MOD2X ? "pflash.tga"
                                  : mode == PTL_PREMULT                                        ? "pfireball.tga"
                                  : mode == PTL_DISTORT                                        ? "phaze.tga"
                                                                                               : "psmoke2.tga";
            std::string color = mode == PTL_BUMP || mode == PTL_BUMPADD ? "60, 20, 0" : "255, 200, 140";
            test_Define(test_Emitter(
                name, "emit_dur = 1;|emit_rate = 1;|age = 1000;|scale = 3;|bump_scale = 1;|color1 = " + color +
                          ";|color2 = " + color + ";|color3 = " + color + ";|color4 = " + color +
                          ";|graphic1 = " + picture + ", " + name + ";"));
        }
    }
    double away = view == 2 ? 32 : 12;   // the thermal scope magnifies
    // The grid hangs on the player's position and on the distance, so each view clears the old one
    // and spawns its own.
    ptl_RemoveAllEffects();
    // Four to a row, 3.2 metres apart. At 12 metres away, mode 5 is in column 1 of row 1: 1.6 to
    // the side and 4.75 - 3.2 = 1.55 up.
    for (int mode = 0; mode < PTL_BLEND_MODES; ++mode)
        test_Spawn(PTL_BLEND_NAMES[mode], game.player->pose.position +
                                              test_Metres(away, 4.8 - mode % 4 * 3.2, 4 + away / 16 - mode / 4 * 3.2));
    Fixed clear = envState.fogLimit;
    // Only view 1 has fog at 22 metres; the other views set it back to the limit.
    envState.FogDist.current = envState.FogDist.target = view == 1 ? 22 * FIXED_ONE : clear;
    if (view == 2) {
        game.Aim("WPN_THERMAL");
        game.player->pose.pitch = ANGLE_QUARTER / 14;
    }
    // These keys toggle, so this view counts on view 2 having left the scope in use.
    if (view == 3) {
        game.Press(ACTION_TOGGLE_SCOPE);
        game.SetHour(23);
        game.Press(ACTION_NIGHT_VISION);
    }
    Settle(game, 40);
}

// Types 1 to 12 from the top, flying to the right; by day and by night.
void Trails(PlayedGame& game, int view) {
    if (view == 1) game.SetHour(22);
    game.Place(20, -70, 0, 12);
    trail_Init();
    // The waiting is done before the trails are laid, since the scene plays no ticks once they
    // have their points.
    Settle(game, 30);
    for (int type = TRAIL_RED; type <= TRAIL_GREEN_FINE; ++type) {
        Trail* trail = trail_Alloc(type);
        bool smoke = type >= TRAIL_SMOKE_WIDE && type <= TRAIL_SMOKE_THIN;
        // Smoke trails are 52 metres long and 40 away, so they get 100 steps of 0.52 metres. The
        // others are 8 metres long and 6 away, with steps of 0.25 or 0.57.
        int points = smoke ? 100 : type == TRAIL_LASER || type >= TRAIL_RED_FINE ? 32 : 14;
        for (int i = 0; i <= points; ++i)
            trail_AddPoint(trail, game.player->pose.position +
                                      (smoke ? test_Metres(40, 26 - 52.0 * i / points, 39 - type * 4.0)
                                             : test_Metres(6, 4 - 8.0 * i / points, 3.6 - type * 0.2)));
    }
}

const FixedVec SEA = test_Metres(-215, -165, 0);

void Order(PlayedGame& game, int view) {
    FixedVec meadow = test_OnGround(20, -70, 2), sea = SEA + FixedVec{0, 0, envState.waterLevel};
    // Spawned once for all four views, as the clouds have an age of 1000. In the meadow red and
    // blue stand one behind the other; at sea red is above the surface, and white and the bubbles
    // are below it.
    if (view == 0) {
        test_Define(test_Cloud("red", "255, 40, 30") + test_Cloud("blue", "40, 80, 255") +
                    test_Cloud("white", "255, 255, 255"));
        test_Spawn("red", meadow + test_Metres(-0.4, 0.3, 0));
        test_Spawn("blue", meadow + test_Metres(0.4, -0.3, 0));
        test_Spawn("red", sea + test_Metres(0, 0, 1.4));
        test_Spawn("white", sea + test_Metres(0, 2.5, -1.6));
        ptl_SpawnStockEffect(nullptr, nullptr, sea + test_Metres(0, -1.5, -2.5), ptl_Stock.Boatexp_Bubm);
    }
    // From opposite sides, so that the order turns round: in view 0 red is nearer, 3.6 metres
    // against 4.4 along the line of sight, and in view 1 blue is.
    if (view < 2) test_LookAt(game, meadow + test_Metres(view ? 4 : -4, 0, 0), meadow);
    // View 2 looks from 2.5 metres above the water, view 3 from 1.5 below it.
    if (view >= 2) test_LookAt(game, sea + test_Metres(-6, 0, view == 2 ? 2.5 : -1.5), sea);
    Settle(game, 60);
}

void Mirror(PlayedGame& game, int view) {
    FixedVec sea = SEA + FixedVec{0, 0, envState.waterLevel};
    weather_SetWind(0, 6);
    if (view == 0) test_Spawn("Effect_vehicleFireLarge", sea + test_Metres(0, 0, 0.3));
    if (view == 1) {
        // The fire of view 0 would otherwise still burn here.
        ptl_RemoveAllEffects();
        test_Spawn("Effect_LargeSplash", sea);
        test_Spawn("Effect_VexpM", sea + test_Metres(0, 12, 2));
    }
    test_LookAt(game, sea + test_Metres(-28, 0, 2.5), sea + test_Metres(0, 0, 2));
    // The fire gets 300 ticks to build up; the splash and the explosion are caught after 24.
    Settle(game, view ? 24 : 300);
}

void Weather(PlayedGame& game, int view) {
    // Current and target are set together, so that the value has nothing to drift towards while
    // the scene settles.
    envState.Overcast.current = envState.Overcast.target = FIXED_ONE * 3 / 4;
    // Rain that is not zero also makes Views take the picture through NextFrame.
    test_SetRain(FIXED_ONE);
    weather_SetKind(view == 1 ? WEATHER_SNOW : WEATHER_RAIN);
    if (view < 2) game.Place(-44, -30, 70, 4);
    if (view == 2) game.PlaceAt(267, 0, 0, 0, 0);
    if (view == 3) game.PlaceAt(267, 6, 2, 200, 4);
    Settle(game, 120);
}

void Rotor(PlayedGame& game, int view) {
    FixedVec fire = game.FindStatic(CAMP_FIRE_SSN)->pose.position;
    FixedVec places[] = {fire, fire + test_Metres(5, 0, 0), test_OnGround(-112, -80),
                         SEA + FixedVec{0, 0, envState.waterLevel}};
    // Without wind, only the rotor is left to push the smoke aside.
    weather_SetWind(0, 0);
    rotorwash_Reset();
    ptl_CheckEffectNames();
    if (view == 1) ptl_Stock.RwDust = ptl_Stock.RwGrass = 0;   // the dust would hide the smoke
    // View 0 has no rotor and shares its camera with view 1, which makes it the picture to compare
    // with. The rotor hovers 9 metres above its place: beside the fire, over land, then over the
    // sea.
    if (view > 0) test_PlaceRotor(places[view] + test_Metres(0, 0, 9));
    if (view < 2) test_LookAt(game, fire + test_Metres(2, -11, 3), fire + test_Metres(0, 0, 2.5));
    if (view >= 2) test_LookAt(game, places[view] + test_Metres(-22, -14, 8), places[view]);
    Settle(game, 320);
}

void Lasers(PlayedGame& game, int view) {
    // The hour and the goggles carry over to view 1. Pressing the key again there would switch the
    // goggles off.
    if (view == 0) {
        game.SetHour(23);
        game.Press(ACTION_NIGHT_VISION);
        game.PlaceAt(200, 14, 4, 0);
    }
    if (view == 1) game.PlaceAt(200, 5, -1.6f, 125);
    // The player is first put where the guard is to stand, to borrow the pose, and then moved to
    // where the picture is taken from.
    FixedPose stand = game.player->pose;
    game.PlaceAt(200, view ? 6 : 17, view ? -5 : -1, view ? 115 : 95, -8);
    Settle(game, 40);
    for (PersonDcb& guard : dcb_People())
        if (guard.ssn == 10) {
            // The previous pose is set as well, so that the guard does not appear to travel from
            // his old place.
            guard.pose = guard.previous = stand;
            guard.body_yaw = stand.yaw;
        }
    game.Play(1);
    for (int i = 0; i < 12; ++i) Sniper_Draw();   // until the last view has faded from the goggles
}

}   // namespace

// The count has to match the views that a scene tells apart, since the scene gets each number from
// 0 up to it.
SHOT(ptl_fires_first_start) { return Views(4, Fires, /*firstStart=*/true); }
SHOT(ptl_fires_dense) { return Views(4, Fires); }
SHOT(ptl_blend_modes) { return Views(4, BlendModes); }
SHOT(ptl_trails) { return Views(2, Trails); }
SHOT(ptl_order) { return Views(4, Order); }
SHOT(ptl_mirror) { return Views(2, Mirror); }
SHOT(ptl_weather) { return Views(4, Weather); }
SHOT(ptl_rotor) { return Views(4, Rotor); }
SHOT(ptl_lasers) { return Views(2, Lasers); }

// Before a wall, whose lines show how the air moves: as it is, and with the haze.
SHOT(ptl_haze) {
    return Views(2, [](PlayedGame& game, int view) {
        FixedVec fire = game.FindStatic(CAMP_FIRE_SSN)->pose.position;
        test_LookAt(game, fire + test_Metres(2.2, -1.2, 1.2), fire + test_Metres(0, 0, 1.2));
        if (view == 0) Settle(game, 200);
        // Changed after the settling, so both views show the same fire at levels 1 and 2.
        game_Video.fbeffects_level = view + 1;
    });
}

// A grenade and a burst into the ground, as a first start draws them.
SHOT(ptl_impacts_first_start) {
    return Views(
        4,
        [](PlayedGame& game, int view) {
            if (view == 0) {
                game.Place(-150, -108, 37, 2);
                Settle(game, 20);
                test_Spawn("Effect_GrenadeExp", test_OnGround(-139, -97));
            }
            const char* hits[] = {"Effect_BullVDirt", "Effect_BullVGrass", "Effect_BullVStone", "Effect_BullVMetal",
                                  "Effect_BullVSand"};
            // Ticks since the view before, not since the start: the grenade is seen 6, 18, 43 and
            // 103 ticks after it went off.
            int ticks[] = {6, 12, 25, 60};
            // Views 0 and 2 fire a new burst, and views 1 and 3 show it later: the first at 6 and
            // 18 ticks, the second at 25 and 85.
            for (int i = 0; i < 5 && view % 2 == 0; ++i)
                test_Spawn(hits[i], test_OnGround(-146.5 + i * 0.9, -103 - i * 1.1));
            game.Play(ticks[view]);
        },
        /*firstStart=*/true);
}
