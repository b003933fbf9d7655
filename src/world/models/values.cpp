#include "world/models/values.h"
#include "core/math/waves.h"
#include "world/objects/classes/ctrlreg.h"
#include <cmath>
#include <numbers>

static uint32_t clockNow;   // 1/256 seconds

// The product wraps before it is divided: every machine's clock jumps at the same moment.
void modelgpm_SetTime(uint32_t milliseconds) { clockNow = milliseconds * 256 / 1000; }
uint32_t modelgpm_GetTime() { return clockNow; }

template <typename Source> static uint32_t Phase(const Source& s, uint32_t time) {
    return (time * s.rate & 0xFFFF) + 256u * s.source;
}

template <typename Source> static int64_t Wave(const Source& s) { return wave_Sample(s.kind, Phase(s, clockNow)); }

static int64_t Register(int number) { return ctrlreg_Values[number].value; }

float modelgpm_EvalValue(const ValueSource& s) {
    if (s.kind < VALUE_FIRST_WAVE) return 0;
    int64_t from = int64_t{s.from} * 256;
    if (s.kind == VALUE_CONSTANT) return static_cast<float>(from);
    int64_t f = s.kind == VALUE_REGISTER ? Register(s.source) : Wave(s);
    return static_cast<float>((f * (s.to - s.from) >> 8) + from);
}

float modelgpm_EvalFraction(const ValueSource& s) {
    if (s.kind < VALUE_FIRST_WAVE) return 1;
    if (s.kind == VALUE_CONSTANT) return static_cast<float>(s.from) / 255;
    int64_t f = s.kind == VALUE_REGISTER ? Register(s.source) : Wave(s);
    return static_cast<float>(s.from + (f * (s.to - s.from) >> 16)) / 255;
}

Vec3 modelgpm_EvalColor(const ColorSource& s) {
    if (s.kind < VALUE_FIRST_WAVE) return {};
    int64_t f = 0;
    if (s.kind == VALUE_REGISTER || s.kind == REGISTER_MOVES)   // to a colour both are the same
        f = Register(s.source);
    else if (s.kind != VALUE_CONSTANT)
        f = Wave(s);
    auto channel = [&](int shift) {
        int from = s.from >> shift & 255, to = s.to >> shift & 255;
        return static_cast<float>(from + (f * (to - from) >> 16)) / 255;
    };
    return {channel(16), channel(8), channel(0)};
}

uint32_t modelgpm_EvalColorRgb(const ColorSource& s) {
    Vec3 c = modelgpm_EvalColor(s);
    auto byte = [](float v) { return static_cast<uint32_t>(static_cast<int>(v * 255)) & 255; };
    return byte(c.x) << 16 | byte(c.y) << 8 | byte(c.z);
}

// Turns the texture about its centre. The U source writes column 0, the V source column 1, and V turns the
// other way round.
static void Turn(Mat4* m, int column, float angle) {
    float c = std::cos(angle), s = std::sin(angle);
    float own = c, other = column == 0 ? s : -s;
    m->m[column][column] = own;
    m->m[1 - column][column] = other;
    m->m[2][column] = 0.5f - (own + other) / 2;
}

static int MotionOf(const ValueSource& s) {
    const bool isWave = s.kind >= WAVE_CHOOSES_PLACE && s.kind < WAVES_END;
    return isWave ? s.kind & ~15 : s.kind;
}

static void ApplySource(Mat4* m, int column, const ValueSource& s, uint32_t time) {
    constexpr float TURN = 2 * std::numbers::pi_v<float>;
    auto& scale = m->m[column][column];
    auto& shear = m->m[1 - column][column];
    auto& offset = m->m[2][column];
    if (s.kind < TEXTURE_MOVES) {
        scale = 1;
        return;
    }
    uint32_t phase = Phase(s, time);
    float p = static_cast<float>(phase) / 65536;
    float from = s.from / 256.0f, span = s.to / 256.0f - from;
    float wave = static_cast<float>(wave_Sample(s.kind, phase)) / 65535 * span + from;
    float value = s.kind >= VALUE_REGISTER ? from + span * static_cast<float>(Register(s.source)) / 65536 : wave;

    switch (MotionOf(s)) {
    case TEXTURE_MOVES:
    case TEXTURE_MOVES_BACK:
        scale = 1;
        offset = s.kind == TEXTURE_MOVES ? p : -p;
        break;
    case TEXTURE_TURNS:
    case TEXTURE_TURNS_BACK:
        Turn(m, column, s.kind == TEXTURE_TURNS ? p * TURN : -p * TURN);
        break;
    case WAVE_CHOOSES_PLACE:
    case REGISTER_CHOOSES_PLACE:
        offset = value;
        break;
    case WAVE_MOVES:
    case REGISTER_MOVES:
        scale = 1;
        offset = value;
        break;
    case WAVE_SHEARS:
    case REGISTER_SHEARS:
        scale = 1;
        shear = value;
        break;
    case WAVE_SCALES:
    case REGISTER_SCALES:
        scale = value;
        break;
    case REGISTER_TURNS:
        Turn(m, column, value * TURN);
        break;
    }
}

Mat4 modelgpm_BuildTextureMatrix(uint32_t time, const ValueSource& u, const ValueSource& v) {
    Mat4 m = {};
    m.m[2][2] = m.m[3][3] = 1;
    ApplySource(&m, 0, u, time);
    ApplySource(&m, 1, v, time);
    return m;
}
