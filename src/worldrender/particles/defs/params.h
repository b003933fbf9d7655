// The parameters of one particle emitter, as a ".ptl" file gives them. Fields are named like their keys.
// Seconds, degrees and metres, in renderer axes (y up). "x_adj" is how far x may lie to either side, by chance.
#pragma once
#include "core/math/floatmath.h"
#include <string>

struct ParticleTexture;

enum ParticleFlag : uint32_t {
    PTL_NOVISNOUPDATE = 1 << 0,   // rests while it is out of view and has more to emit
    PTL_INITIALYCLIP = 1 << 1,    // particles below the emitter are removed
    PTL_NEVERAGE = 1 << 2,
    PTL_TOPALIGN = 1 << 3,    // quads point along their motion
    PTL_ONMYDEATH = 1 << 4,   // a particle emits its children when it dies
    PTL_USEPARENTSCALE = 1 << 5,
    PTL_USEPARENTCOLOR = 1 << 6,
    PTL_USEPARENTALPHA = 1 << 7,
    PTL_YAWANDPITCH = 1 << 8,   // quads are turned in the world, not to the camera
    PTL_HAZE = 1 << 9,          // no system class supports it
    PTL_GLOBALWIND = 1 << 10,
    PTL_FOCALWIND = 1 << 11,             // rotor wash
    PTL_FOCALWINDFORCEAGING = 1 << 12,   // no system class supports it
    PTL_COLLIDEBOUNCE = 1 << 13,         // the three are accepted, but particles never meet the world
    PTL_COLLIDESLIDE = 1 << 14,
    PTL_COLLIDEKILL = 1 << 15,
    PTL_EMITVECTOR = 1 << 16,            // emits along the spawn direction instead of upwards
    PTL_POSITIONINTERPOLATE = 1 << 17,   // with wind and FOREVEREMIT: emits along its way, the faster the closer
    PTL_FOREVEREMIT = 1 << 18,
    PTL_POSITIONRELATIVE = 1 << 19,   // particles follow the emitter
    PTL_USEPARENTROTATIONS = 1 << 20,
    PTL_GFXFLIPRAND = 1 << 21,           // each particle starts at a frame of its own
    PTL_CONTROLEDALLIGNMENT = 1 << 22,   // children take the parent's yaw and pitch
    PTL_SIGNEDROTATIONS = 1 << 23,       // no random signs
    PTL_ONEFRAME = 1 << 24,              // drawn once, then dead
    PTL_BURSTDISTRIBUTE = 1 << 25,       // a burst lies evenly round the axis
    PTL_AMBIENTCOLOR = 1 << 26,          // lit by the daylight instead of shining by itself
    PTL_BELOWH20 = 1 << 27,
    PTL_ABOVEH20 = 1 << 28,
};

enum ParticleMove : uint32_t {
    PTL_MOVE_NORMAL = 1,
    PTL_MOVE_GRAVITATE = 2,   // gravity pulls to the emitter
    PTL_MOVE_ORBIT = 4,       // turns only: without one of the first two, particles do not age
    PTL_MOVE_WANDER = 8,      // no system class supports these two
    PTL_MOVE_BUBBLE = 16,
};

enum ParticleBlend : int {
    PTL_BLEND,
    PTL_ADDITIVE,   // its alpha has no effect: it fades by its colour curves
    PTL_PREMULT,
    PTL_BUMP,
    PTL_MOD,
    PTL_MOD2X,
    PTL_BUMPADD,
    PTL_DISTORT,
    PTL_BLEND_MODES
};

enum EmitShape : int { EMIT_POINT, EMIT_BOX, EMIT_ELLIPSOID, EMIT_RING };

enum CurveModifier : uint32_t { CURVE_INVERT = 1, CURVE_REVERSE = 2 };

inline constexpr int CURVE_ENTRIES = 256;   // also the life position at which a life ends
inline constexpr int CURVE_UNIT = 128;      // the entry that leaves a size or a rate as it is
inline constexpr int PTL_GRAPHICS = 4, PTL_FLIP_FRAMES = 16, PTL_COLLIDE_SOUNDS = 20;

// A curve over a life: the name of a table definition.
struct ParticleFunc {
    std::string table;                  // empty: none
    uint32_t modifiers = 0;             // CurveModifier
    const uint8_t* entries = nullptr;   // once resolved
    uint8_t peak = CURVE_UNIT;          // the largest of them
};

// What a definition sets for the graphic lines below it, and each graphic can set for itself.
struct ParticleLook {
    float scale = 1, scale_adj = 0;   // the quad's width
    float alpha = 1;                  // shows only in colours that were given: the default's alpha byte is set
    uint32_t colors[4] = {0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};
    ParticleFunc scale_func, alpha_func, red_func, green_func, blue_func;
};

struct ParticleGraphic : ParticleLook {
    std::string file;
    ParticleBlend blend = PTL_BLEND;
    int flip_frames = 1;
    int flip_rate = 8;   // a quarter of the frames in a second
    ParticleTexture* textures[PTL_FLIP_FRAMES] = {};
};

struct ParticleParams : ParticleLook {
    bool enabled = true;
    std::string id, child_id;   // every particle emits particles of the child definition
    bool has_child = false;
    uint32_t flags = 0;                // ParticleFlag
    uint32_t move = PTL_MOVE_NORMAL;   // ParticleMove
    float lod = 0;                     // only written
    ParticleGraphic graphics[PTL_GRAPHICS];
    int graphic_count = 1;
    float bump_scale = 0;

    float emit_dur = 10, emit_dur_adj = 0;
    float emit_rate = 2, emit_rate_adj = 0;   // bursts a second
    ParticleFunc emit_rate_func;
    float emit_delay = 0;
    int emit_burst = 1;
    int emit_maxoverride = 0;   // holds so many particles; 0: reckoned from rate and age
    int emit_shape = EMIT_POINT;
    Vec3 emit_shape_size, emit_shape_size_skip;   // outer and inner
    float y_offset = 0;
    float z_offset = 0;   // quads are drawn so much nearer to the camera

    float age = 3, age_adj = 0;
    Vec3 orientation, orientationadj;   // yaw, pitch, roll; the second is added by a share of 0 to 1
    float yaw_rot = 0, yaw_rot_adj = 0, pitch_rot = 0, pitch_rot_adj = 0, roll_rot = 0, roll_rot_adj = 0;
    float orbitalspeed = 0, orbitalspeed_adj = 0;
    Vec3 orbital_axis;
    float spread = 10, spread_skip = 0;   // the outer and the inner angle of the cone
    float speed = 0, speed_adj = 0;
    float elastic = 0;    // per cent of the speed that a bounce would take; none bounces
    float gravity = 50;   // per cent of the earth's
    Vec3 gravity_mask{1, 1, 1};
    float drag = 0;   // per cent of the speed lost in a second

    // They would sound where a particle meets the world, which none does.
    std::string collide_sound[PTL_COLLIDE_SOUNDS];
    int collide_sound_id[PTL_COLLIDE_SOUNDS] = {};   // of ptl_FindSound
};
