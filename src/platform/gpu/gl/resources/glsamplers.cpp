/*
 * Turns a set of sampler states into an OpenGL sampler object. gl_SamplerOf looks the states up in
 * a table that lives as long as the program and makes an object only for a new combination, so
 * repeated sets share one. gl_Floats unpacks colours, for the border here and for uniforms
 * elsewhere.
 */
#include "platform/gpu/gl/resources/glsamplers.h"
#include "platform/gpu/gl/window/glcontext.h"
#include <algorithm>
#include <unordered_map>

namespace {

struct SamplerKey {
    uint32_t states[SAMP_COUNT];
    // Part of the key because the same states need another minifying filter when there are no
    // smaller levels.
    uint32_t levels;   // does the texture have more than one?
    bool operator==(const SamplerKey&) const = default;
};
struct SamplerHash {
    size_t operator()(const SamplerKey& k) const {
        size_t hash = k.levels;
        for (uint32_t s : k.states) hash = hash * 31 + s;
        return hash;
    }
};

}   // namespace

void gl_Floats(float out[4], uint32_t argb) {
    // Shifts of 16, 8 and 0 take red, green and blue in turn: 0xff804000 gives about 0.50, 0.25
    // and 0, with alpha 1.
    for (int i = 0; i < 3; ++i) out[i] = static_cast<float>(argb >> (16 - 8 * i) & 255) / 255.0f;
    out[3] = static_cast<float>(argb >> 24) / 255.0f;
}

GLuint gl_SamplerOf(const std::array<uint32_t, SAMP_COUNT>& states, bool levels) {
    static std::unordered_map<SamplerKey, GLuint, SamplerHash> samplers;
    SamplerKey key{{}, levels};
    std::copy(states.begin(), states.end(), key.states);
    // A new key starts with 0, which OpenGL never hands out as a name, so 0 means not made yet.
    GLuint& name = samplers[key];
    if (name) return name;
    glGenSamplers(1, &name);
    auto address = [&](GLenum to, uint32_t state) {
        static constexpr GLint table[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE,
                                          GL_CLAMP_TO_BORDER};
        glSamplerParameteri(name, to, table[states[state] <= 4 ? states[state] : 0]);
    };
    address(GL_TEXTURE_WRAP_S, SAMP_ADDRESSU);
    address(GL_TEXTURE_WRAP_T, SAMP_ADDRESSV);
    address(GL_TEXTURE_WRAP_R, SAMP_ADDRESSW);
    bool smooth = states[SAMP_MINFILTER] >= TEXF_LINEAR;
    GLint min = smooth ? GL_LINEAR : GL_NEAREST;
    // Without smaller levels, or with mip filtering off, the plain filter stays and only the
    // largest allowed level is read.
    if (levels && states[SAMP_MIPFILTER] == TEXF_POINT)
        min = smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
    if (levels && states[SAMP_MIPFILTER] >= TEXF_LINEAR)
        min = smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, min);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, states[SAMP_MAGFILTER] >= TEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    // The state names the largest level that may be used, which is the lower bound of the level of
    // detail: 1 keeps level 0 from being sampled.
    glSamplerParameterf(name, GL_TEXTURE_MIN_LOD, static_cast<float>(states[SAMP_MAXMIPLEVEL]));
    glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(states[SAMP_MIPMAPLODBIAS]));
    int anisotropy = std::min<int>(static_cast<int>(states[SAMP_MAXANISOTROPY]), gl_Facts().maxAnisotropy);
    if (states[SAMP_MINFILTER] == TEXF_ANISOTROPIC && anisotropy > 1)
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT, static_cast<float>(anisotropy));
    float border[4];
    gl_Floats(border, states[SAMP_BORDERCOLOR]);
    glSamplerParameterfv(name, GL_TEXTURE_BORDER_COLOR, border);
    return name;
}
