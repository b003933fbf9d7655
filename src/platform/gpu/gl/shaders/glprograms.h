// Compiled shaders: one linked program for each key, kept for the whole run.
#pragma once
#include "platform/gpu/gl/shaders/gltext.h"
#include <epoxy/gl.h>

uint64_t gl_Tick();   // a time stamp for changes: always larger than the last

// A caller's shader text. Never forgotten, so that its number stays good in keys.
struct GlShader : GpuShader {
    GlShader(GpuShaderKind kind, std::string_view text);
    uint32_t number;
    uint32_t coordinates;   // of a pixel shader: those that it reads
};

struct GlOwnProgram : GpuProgram {
    void Set(int parameter, const float* values, int elements) override;
    struct Value {
        GLenum type = 0;
        std::vector<float> numbers;
        uint64_t changed = 0;
    };
    uint32_t vertexNumber = 0, pixelNumber = 0;   // of its texts
    uint32_t coordinates = 0;                     // those that the pixels read
    std::vector<Value> values;                    // one for each parameter
    uint64_t changed = 0;                         // the newest of them
    const uint64_t born = gl_Tick();
};

// One linked program with what it holds now, so that only changes are sent.
struct GlLinked {
    struct Uniform {
        GlUniform what;
        GLint location;
        uint64_t sent = 0;
    };
    GLuint name = 0;   // 0: did not compile; nothing is drawn with it
    bool preTransformed = false;
    uint32_t samplers = 0;   // bit for each stage that it reads
    std::vector<Uniform> uniforms;
    std::vector<GLint> own;            // locations of a GlOwnProgram's parameters
    uint64_t owner = 0, ownSent = 0;   // whose values it holds (programs of the same text share it), and how new
};

int gl_CreateShader(GpuShaderKind kind, std::string_view text, GpuShaderRef* out, std::string* errors);
int gl_CreateProgram(std::string_view vertexText, std::string_view pixelText, GpuProgramRef* out, std::string* errors);
GlLinked* gl_Link(const GlKey& key, GlOwnProgram* own);
void gl_SendOwn(GlLinked& linked, const GlOwnProgram& own);
