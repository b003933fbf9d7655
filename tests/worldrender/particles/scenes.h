// Effects in the starter mission, for the tests that look at pixels and for the pictures that show the same.
#pragma once
#include "rig.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/particles/draw/passes.h"
#include <cmath>

inline GameSettings test_AllEffectsOn() {
    GameSettings settings;
    settings.particle_density = settings.fbeffects_level = settings.water_quality = 2;
    return settings;
}

inline void test_Define(const std::string& text) {
    test_AddParticles(text);
    ptl_LoadGfx();
}

// A ball of smoke that stands still, in its own colour whatever the light.
inline std::string test_Cloud(const std::string& name, const std::string& rgb, const std::string& more = "") {
    std::string colors;
    for (char n : {'1', '2', '3', '4'}) colors += std::string("color") + n + " = " + rgb + ";|";
    return test_Emitter(name, "emit_dur = 1;|emit_rate = 1;|emit_burst = 120;|age = 1000;|emit_shape = 2;|"
                              "emit_shape_size = 0.9, 0.6, 0.9;|orientationadj = 0, 0, 360;|scale = 0.9;|" +
                                  colors + more + "|graphic1 = psmoke1.tga, blend;");
}

inline FixedVec test_OnGround(double x, double y, double above = 0) {
    FixedVec at = test_Metres(x, y, above);
    at.z += std::max(polytrn_GetGroundHeight(at.x, at.y), envState.waterLevel);
    return at;
}

// The player goes along, so that the world round the camera is awake; behind it, since the host keeps nobody hidden.
inline void test_LookAt(PlayedGame& game, FixedVec eye, FixedVec target) {
    FixedVec way = target - eye;
    Vec3 back = math_Normalize({math_ToFloat(way.x), math_ToFloat(way.y), 0}) * -2;
    game.Place(math_ToFloat(eye.x) + back.x, math_ToFloat(eye.y) + back.y, 0);
    cam_View.free = true;
    cam_View.mode = CAMERA_BEHIND;
    cam_View.pose = {eye, math_FixedAtan2(way.y, way.x), math_FixedAtan2(way.z, math_Length2D(way.x, way.y)), 0};
}

inline void test_SetRain(Fixed amount) { envState.Rain.current = envState.Rain.target = amount; }

inline constexpr uint16_t ROTOR_OWNER = 7;

// As a helicopter's that hovers there.
inline RotorWashHandle test_PlaceRotor(FixedVec at) {
    RotorWashHandle rotor = rotorwash_Create(ROTOR_OWNER, 12 * FIXED_ONE, 15 * FIXED_ONE, FIXED_ONE);
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, {at});
    rotorwash_Move(rotor, ROTOR_OWNER, pose, 30 * FIXED_ONE, FIXED_ONE, /*speedFraction=*/0);
    return rotor;
}
