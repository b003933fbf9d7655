// Animated numbers and colours of models: driven by a waveform over time, or by a control register that the
// object sets before it is drawn. Materials, sub-objects and model lights hold them.
#pragma once
#include "core/math/floatmath.h"
#include <cstdint>

// What drives a value. Every other kind from VALUE_FIRST_WAVE on is a wave: its low four bits choose the waveform.
enum ValueKind : uint8_t {
    VALUE_NONE = 0,
    VALUE_FIRST_WAVE = 16,
    VALUE_CONSTANT = 24,    // always the start of the range
    VALUE_REGISTER = 113,   // `source` is a control register, as with every kind from here on
};

// Along an axis of a texture the kind also tells what the value does. Each kind of wave has 16 numbers, one for each
// waveform.
enum TextureMotion : uint8_t {
    TEXTURE_MOVES = 16,   // over itself once in 256 / rate seconds
    TEXTURE_MOVES_BACK = 17,
    TEXTURE_TURNS = 32,
    TEXTURE_TURNS_BACK = 33,
    WAVE_CHOOSES_PLACE = 48,   // all of the surface shows that place of the texture
    WAVE_MOVES = 64,
    WAVE_SHEARS = 80,
    WAVE_SCALES = 96,
    WAVES_END = 112,
    REGISTER_CHOOSES_PLACE = VALUE_REGISTER,
    REGISTER_MOVES,
    REGISTER_SHEARS,
    REGISTER_SCALES,
    REGISTER_TURNS
};

struct ValueSource {
    uint8_t kind = VALUE_NONE;
    uint8_t source = 0;   // control register, or the high byte of the phase offset
    uint16_t rate = 0;    // 1/256 turns of the wave a second, in 1/256
    int16_t from = 0, to = 0;
};
struct ColorSource {
    uint8_t kind = VALUE_NONE;
    uint8_t source = 0;
    uint16_t rate = 0;
    uint32_t from = 0, to = 0;   // 0xAARRGGBB
};

// The clock of all animated values, in 1/256 seconds. The render queue sets it from the system's milliseconds
// when it takes a model.
void modelgpm_SetTime(uint32_t milliseconds);
uint32_t modelgpm_GetTime();

float modelgpm_EvalValue(const ValueSource& source);      // 1/256 of the source's units
float modelgpm_EvalFraction(const ValueSource& source);   // 0 to 1 for a range within 0 to 255; 1 for none
Vec3 modelgpm_EvalColor(const ColorSource& source);       // red, green, blue
uint32_t modelgpm_EvalColorRgb(const ColorSource& source);
// Rows of four; texture coordinates are (u, v, 1) times the first three.
Mat4 modelgpm_BuildTextureMatrix(uint32_t time, const ValueSource& u, const ValueSource& v);
