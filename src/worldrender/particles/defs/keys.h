// The words of the ".ptl" format, for its reader and its writer. A visitor has `Key(name, field)` for each type of
// field and `Gap()`, where the writer leaves a line empty; keys come in the order in which they are written.
#pragma once
#include "worldrender/particles/defs/params.h"

struct ParticleKeyword {
    const char* name;
    uint32_t bit;
};

inline constexpr ParticleKeyword PTL_FLAG_WORDS[] = {
    {"NOVISNOUPDATE", PTL_NOVISNOUPDATE},
    {"INITIALYCLIP", PTL_INITIALYCLIP},
    {"NEVERAGE", PTL_NEVERAGE},
    {"TOPALIGN", PTL_TOPALIGN},
    {"ONMYDEATH", PTL_ONMYDEATH},
    {"USEPARENTSCALE", PTL_USEPARENTSCALE},
    {"USEPARENTCOLOR", PTL_USEPARENTCOLOR},
    {"USEPARENTALPHA", PTL_USEPARENTALPHA},
    {"YAWANDPITCH", PTL_YAWANDPITCH},
    {"HAZE", PTL_HAZE},
    {"GLOBALWIND", PTL_GLOBALWIND},
    {"FOCALWIND", PTL_FOCALWIND},
    {"FOCALWINDFORCEAGING", PTL_FOCALWINDFORCEAGING},
    {"COLLIDEBOUNCE", PTL_COLLIDEBOUNCE},
    {"COLLIDESLIDE", PTL_COLLIDESLIDE},
    {"COLLIDEKILL", PTL_COLLIDEKILL},
    {"EMITVECTOR", PTL_EMITVECTOR},
    {"POSITIONINTERPOLATE", PTL_POSITIONINTERPOLATE},
    {"FOREVEREMIT", PTL_FOREVEREMIT},
    {"POSITIONRELATIVE", PTL_POSITIONRELATIVE},
    {"USEPARENTROTATIONS", PTL_USEPARENTROTATIONS},
    {"GFXFLIPRAND", PTL_GFXFLIPRAND},
    {"CONTROLEDALLIGNMENT", PTL_CONTROLEDALLIGNMENT},
    {"SIGNEDROTATIONS", PTL_SIGNEDROTATIONS},
    {"ONEFRAME", PTL_ONEFRAME},
    {"BURSTDISTRIBUTE", PTL_BURSTDISTRIBUTE},
    {"AMBIENTCOLOR", PTL_AMBIENTCOLOR},
    {"BELOWH20", PTL_BELOWH20},
    {"ABOVEH20", PTL_ABOVEH20},
};

inline constexpr ParticleKeyword PTL_MOVE_WORDS[] = {
    {"NORMAL", PTL_MOVE_NORMAL}, {"GRAVITATE", PTL_MOVE_GRAVITATE}, {"WANDER", PTL_MOVE_WANDER},
    {"BUBBLE", PTL_MOVE_BUBBLE}, {"ORBIT", PTL_MOVE_ORBIT},
};

inline constexpr const char* PTL_BLEND_NAMES[PTL_BLEND_MODES] = {"blend", "additive", "premult", "bump",
                                                                 "mod",   "mod2x",    "bumpadd", "distort"};

inline constexpr int TABLE_ROWS = 32, TABLE_ROW_VALUES = 8;

void VisitColors(auto& v, auto& look) {
    v.Key("color1", look.colors[0]);
    v.Key("color2", look.colors[1]);
    v.Key("color3", look.colors[2]);
    v.Key("color4", look.colors[3]);
}

void VisitSizeAndCurves(auto& v, auto& look) {
    v.Key("scale", look.scale);
    v.Key("scale_adj", look.scale_adj);
    v.Key("scale_func", look.scale_func);
    v.Key("alpha_func", look.alpha_func);
    v.Key("red_func", look.red_func);
    v.Key("green_func", look.green_func);
    v.Key("blue_func", look.blue_func);
}

// Behind "g1_" to "g4_".
void ptl_VisitGraphicKeys(auto& v, auto& p) {
    v.Key("alpha", p.alpha);
    v.Key("flip_frames", p.flip_frames);
    v.Key("flip_rate", p.flip_rate);
    VisitColors(v, p);
    VisitSizeAndCurves(v, p);
}

// "emit_dur" stands twice in written files.
void ptl_VisitKeys(auto& v, auto& p) {
    v.Key("emit_dur", p.emit_dur);
    v.Key("emit_dur_adj", p.emit_dur_adj);
    v.Key("emit_rate", p.emit_rate);
    v.Key("emit_rate_adj", p.emit_rate_adj);
    v.Key("emit_rate_func", p.emit_rate_func);
    v.Key("emit_delay", p.emit_delay);
    v.Key("emit_burst", p.emit_burst);
    v.Key("emit_maxoverride", p.emit_maxoverride);
    v.Key("emit_dur", p.emit_dur);
    v.Key("y_offset", p.y_offset);
    v.Key("z_offset", p.z_offset);
    v.Key("emit_shape", p.emit_shape);
    v.Key("emit_shape_size", p.emit_shape_size);
    v.Key("emit_shape_size_skip", p.emit_shape_size_skip);
    v.Gap();
    v.Key("age", p.age);
    v.Key("age_adj", p.age_adj);
    v.Key("alpha", p.alpha);
    VisitColors(v, p);
    v.Key("bump_scale", p.bump_scale);
    VisitSizeAndCurves(v, p);
    v.Gap();
    v.Key("orientation", p.orientation);
    v.Key("orientationadj", p.orientationadj);
    v.Key("yaw_rot", p.yaw_rot);
    v.Key("yaw_rot_adj", p.yaw_rot_adj);
    v.Key("pitch_rot", p.pitch_rot);
    v.Key("pitch_rot_adj", p.pitch_rot_adj);
    v.Key("roll_rot", p.roll_rot);
    v.Key("roll_rot_adj", p.roll_rot_adj);
    v.Key("speed", p.speed);
    v.Key("speed_adj", p.speed_adj);
    v.Key("elastic", p.elastic);
    v.Key("gravity", p.gravity);
    v.Key("gravity_mask", p.gravity_mask);
    v.Key("drag", p.drag);
    v.Key("spread", p.spread);
    v.Key("spread_skip", p.spread_skip);
    v.Key("orbitalspeed", p.orbitalspeed);
    v.Key("orbitalspeed_adj", p.orbitalspeed_adj);
    v.Key("orbital_axis", p.orbital_axis);
}
