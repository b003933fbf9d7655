// The text of an effect, taken apart. An effect says how models look: which textures and numbers it takes, and the
// shaders and blending of each pass that draws them. Its language:
//
//     #include "_scene.fx"             #define NAME [value], #undef, #ifdef, #ifndef, #elif, #else, #endif work
//     #if A || !defined(B) && 1        everywhere; conditions have no brackets and no comparisons
//     EffectInfo < EffectTag = "lamp"; EffectName = "Lamp glass"; >;
//
//     shared vec4 CameraPos;           one value in all effects; without "shared" a value of this effect's own
//     mat4 MatWorld, MatWorldView;     float, vec2, vec3, vec4, mat4, and arrays: vec4 Coord[3];
//     sampler2D TexDiffuse1 { filter = best; address = wrap; };       also samplerCube, sampler3D
//
//     vertex { ... }                   GLSL for every vertex shader of the effect, "pixel { ... }" for pixel shaders
//     vertex Bent { void vertex() { ... } }       platform/gpu/gpu_shaders.h says what they can read and write
//     pixel Shiny { vec4 pixel() { ... } }
//
//     technique Normal < ttype = 0; > {
//         pass < fogmode = 0; zmode = 1; > { vertex = Bent; pixel = Shiny; blend = alpha; fog = on; }
//     }
//
// Parameters are declared to a shader that names them. What annotations mean stands in effects.h.
#pragma once
#include "gfx/effects/fxvalue.h"
#include <functional>
#include <string>
#include <string_view>
#include <vector>

struct FxAnnotation {
    std::string name, text;   // "true" and "false" for switches
    int Number() const;       // 1 for true
};
using FxAnnotations = std::vector<FxAnnotation>;

struct FxParameterSource {
    std::string name, type;
    int count = 0;   // of an array; 0: none
    bool shared = false;
    FxSampling sampling;
};
struct FxShaderSource {
    bool pixel = false;
    std::string name;   // empty: part of every shader of its kind
    std::string text;   // begins with a #line
};
enum class FxBlend { None, Alpha, Add, Multiply };
struct FxPassSource {
    FxAnnotations annotations;
    std::string vertex, pixel;
    FxBlend blend = FxBlend::None;
    bool fog = true;
};
struct FxTechniqueSource {
    std::string name;
    FxAnnotations annotations;
    std::vector<FxPassSource> passes;
};
struct FxSource {
    FxAnnotations info;
    std::vector<FxParameterSource> parameters;
    std::vector<FxShaderSource> shaders;
    std::vector<FxTechniqueSource> techniques;
};

// Hands over the text of an included file; false: it cannot be had.
using FxInclude = std::function<bool(std::string_view name, std::string* text)>;

// False for a text that breaks the rules above, with "line: what" in `errors`.
bool fx_ParseSource(std::string_view text, const std::vector<std::string>& macros, const FxInclude& include,
                    FxSource* out, std::string* errors);

// The whole text of one shader of a pass: the parameters that it names, the common parts, its own.
std::string fx_ShaderText(const FxSource& source, bool pixel, std::string_view name);
