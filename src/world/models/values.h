// Animated numbers and colours of models: driven by a waveform over time, or by a control register that the
// object sets before it is drawn. Materials, sub-objects and model lights hold them.
#pragma once
#include "core/math/floatmath.h"
#include <cstdint>

inline constexpr int VALUE_CONSTANT = 0x18;        // always the start of the range
inline constexpr int VALUE_FIRST_REGISTER = 113;   // kinds from here on name a control register

// Kind below 16: none. The low four bits of a wave's kind choose the waveform.
struct ValueSource {
    uint8_t kind = 0;
    uint8_t source = 0;   // control register, or the high byte of the phase offset
    uint16_t rate = 0;    // 1/256 turns of the wave a second, in 1/256
    int16_t from = 0, to = 0;
};
struct ColorSource {
    uint8_t kind = 0;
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
