// Writes the GLSL of a draw: fixed-function lighting, coordinates, texture stages, fog and alpha test as the key
// asks, or the caller's own shaders in their place. Pure text, made once for each key.
//
// Everything is drawn into buffers whose first row is the top one, so pictures are never turned: `gpu_Clip` and
// `gpu_Fix` hold the flip of y, the shift from pixel corners to centres and the widening of depth to -w..w.
#pragma once
#include "platform/gpu/gpu_states.h"

enum GlTextureUse : uint8_t { READ_NONE, READ_PLAIN, READ_CUBE, READ_VOLUME, READ_WHITE };    // white: none is bound
enum GlSource : uint8_t { SOURCE_NORMAL = 8, SOURCE_POSITION = 9, SOURCE_REFLECTION = 10 };   // below: a vertex's set
enum GlVertexFog : uint8_t { VFOG_NONE, VFOG_SPECULAR, VFOG_LINEAR, VFOG_EXP, VFOG_EXP2, VFOG_SHADER };

struct GlStageKey {
    uint8_t colorOp, alphaOp, colorArg[3], alphaArg[3], toTemp;
    uint8_t texture;       // GlTextureUse
    uint8_t numbers;       // of the coordinate that reaches the pixel: 2 to 4; 0: none does
    uint8_t projected;     // divide by the last of them
    uint8_t source;        // GlSource
    uint8_t transformed;   // by the stage's matrix
};

// What makes one draw's shaders differ from another's. All bytes, unused ones 0, so that keys compare as memory.
struct GlKey {
    uint32_t vertexShader, pixelShader, program;   // numbers of the caller's texts, or 0
    GlStageKey stage[GPU_STAGES];
    uint8_t setNumbers[8];   // numbers in each coordinate set of the vertex
    uint8_t preTransformed, hasDiffuse, hasSpecular;
    uint8_t lighting, highlights, localViewer, normalize;
    uint8_t sources[4];   // GpuColorSource: diffuse, ambient, specular, emissive
    uint8_t vertexFog, rangeFog, tableFog;
    uint8_t alphaTest;                // GpuCompare, or 0
    uint8_t addSpecular, unused[4];   // up to whole words
};
static_assert(std::has_unique_object_representations_v<GlKey>);   // no gaps

enum GlUniform : uint8_t {
    U_CLIP,   // 4 rows: object to clip space; pre-transformed: scale and shift of pixels
    U_FIX,    // what own vertex shaders need of it
    U_EYE,    // 3 columns' worth of rows: object to camera space
    U_NORMAL,
    U_MATERIAL,   // diffuse, ambient, specular, emissive, (ambient light, power)
    U_LIGHTS,     // (number of the last row), then 6 rows for each, see SendLights
    U_FOG,        // scale, shift for linear; density x log2(e); density x sqrt(log2(e))
    U_FOGCOLOR,
    U_FACTOR,
    U_ALPHAREF,   // 0 to 255
    U_VERTEXC,
    U_PIXELC,
    U_TEXTURE0,                         // 4 rows for each stage
    U_BUMP = U_TEXTURE0 + GPU_STAGES,   // 2 rows for each stage: the matrix; scale and offset of the brightness
    U_COUNT,
};
extern const char* const gl_UniformNames[U_COUNT];

enum GlAttribute : uint8_t {
    A_POSITION,
    A_BLENDWEIGHT,
    A_NORMAL,
    A_DIFFUSE,
    A_SPECULAR,
    A_BLENDINDICES,
    A_TANGENT,
    A_BINORMAL,
    A_COORD0,
    A_COUNT = A_COORD0 + 8,
};

struct GlText {
    std::string vertex, pixel;
};
GlText gl_WriteText(const GlKey& key, std::string_view ownVertex, std::string_view ownPixel);

uint32_t gl_CoordinatesRead(std::string_view pixelText);   // bit for each coord[n]
bool gl_HasWord(std::string_view text, std::string_view word);
std::string gl_WithoutComments(std::string_view text);
