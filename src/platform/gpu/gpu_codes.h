// The numbers of the graphics device: states, operations, arguments, blends, formats. They are those of
// Direct3D 9, because stage records, material words and vertex format codes carry them through the whole program.
// Plain enumerations, so that they convert to the int and uint32_t fields of such records.
#pragma once
#include <cstdint>

// Results of device calls: 0 is success, everything else a failure.
enum GpuResult : int {
    GPU_OK = 0,
    GPU_FAILED = -1,
    GPU_LOST = -2,            // nothing can be drawn; ask again later
    GPU_NOT_RESET = -3,       // no longer lost: Reset will work
    GPU_NOT_AVAILABLE = -4,   // the adapter lacks it
    GPU_BAD_CALL = -5,        // wrong argument or wrong moment
    GPU_NOT_YET = -6,         // a fence that the device has not reached yet
};

enum GpuFormat : uint32_t {
    FMT_UNKNOWN = 0,
    FMT_R8G8B8 = 20,
    FMT_A8R8G8B8 = 21,   // the byte order in memory is blue, green, red, alpha
    FMT_X8R8G8B8 = 22,
    FMT_R5G6B5 = 23,
    FMT_X1R5G5B5 = 24,
    FMT_A1R5G5B5 = 25,
    FMT_A4R4G4B4 = 26,
    FMT_A8 = 28,
    FMT_X4R4G4B4 = 30,
    FMT_G16R16 = 34,
    FMT_L8 = 50,
    FMT_A8L8 = 51,
    FMT_D32 = 71,
    FMT_D15S1 = 73,
    FMT_D24S8 = 75,
    FMT_D24X8 = 77,
    FMT_D24X4S4 = 79,
    FMT_D16 = 80,
    FMT_R16F = 111,
    FMT_A16B16G16R16F = 113,
    FMT_R32F = 114,
    FMT_DXT1 = 0x31545844,   // the letters "DXT1"
    FMT_DXT2 = 0x32545844,
    FMT_DXT3 = 0x33545844,
    FMT_DXT4 = 0x34545844,
    FMT_DXT5 = 0x35545844,
};

enum GpuRenderState : uint32_t {
    RS_ZENABLE = 7,
    RS_ZWRITEENABLE = 14,
    RS_ALPHATESTENABLE = 15,
    RS_SRCBLEND = 19,
    RS_DESTBLEND = 20,
    RS_CULLMODE = 22,
    RS_ZFUNC = 23,
    RS_ALPHAREF = 24,
    RS_ALPHAFUNC = 25,
    RS_DITHERENABLE = 26,   // no effect here
    RS_ALPHABLENDENABLE = 27,
    RS_FOGENABLE = 28,
    RS_SPECULARENABLE = 29,
    RS_FOGCOLOR = 34,
    RS_FOGTABLEMODE = 35,
    RS_FOGSTART = 36,     // float bits: SetRenderStateF
    RS_FOGEND = 37,       // float bits
    RS_FOGDENSITY = 38,   // float bits
    RS_RANGEFOGENABLE = 48,
    RS_STENCILENABLE = 52,
    RS_STENCILFAIL = 53,
    RS_STENCILZFAIL = 54,
    RS_STENCILPASS = 55,
    RS_STENCILFUNC = 56,
    RS_STENCILREF = 57,
    RS_STENCILMASK = 58,
    RS_STENCILWRITEMASK = 59,
    RS_TEXTUREFACTOR = 60,
    RS_CLIPPING = 136,   // no effect here
    RS_LIGHTING = 137,
    RS_AMBIENT = 139,
    RS_FOGVERTEXMODE = 140,
    RS_COLORVERTEX = 141,
    RS_LOCALVIEWER = 142,
    RS_NORMALIZENORMALS = 143,
    RS_DIFFUSEMATERIALSOURCE = 145,
    RS_SPECULARMATERIALSOURCE = 146,
    RS_AMBIENTMATERIALSOURCE = 147,
    RS_EMISSIVEMATERIALSOURCE = 148,
    RS_COLORWRITEENABLE = 168,   // 1 red, 2 green, 4 blue, 8 alpha
    RS_BLENDOP = 171,
    RS_COUNT = 210,
};

enum GpuStageState : uint32_t {
    TSS_COLOROP = 1,
    TSS_COLORARG1 = 2,
    TSS_COLORARG2 = 3,
    TSS_ALPHAOP = 4,
    TSS_ALPHAARG1 = 5,
    TSS_ALPHAARG2 = 6,
    TSS_BUMPENVMAT = 7,       // to 10: 00, 01, 10, 11, as float bits
    TSS_TEXCOORDINDEX = 11,   // a coordinate set, or one of TCI_*
    TSS_BUMPENVLSCALE = 22,   // float bits, as the next
    TSS_BUMPENVLOFFSET = 23,
    TSS_TEXTURETRANSFORMFLAGS = 24,   // TTFF_*
    TSS_COLORARG0 = 26,
    TSS_ALPHAARG0 = 27,
    TSS_RESULTARG = 28,   // TA_CURRENT or TA_TEMP
    TSS_COUNT = 33,
};

enum GpuTextureOp : uint32_t {
    TOP_DISABLE = 1,
    TOP_SELECTARG1 = 2,
    TOP_SELECTARG2 = 3,
    TOP_MODULATE = 4,
    TOP_MODULATE2X = 5,
    TOP_MODULATE4X = 6,
    TOP_ADD = 7,
    TOP_ADDSIGNED = 8,   // a + b - 0.5
    TOP_ADDSIGNED2X = 9,
    TOP_SUBTRACT = 10,
    TOP_ADDSMOOTH = 11,           // a + b - a b
    TOP_BLENDDIFFUSEALPHA = 12,   // a t + b (1 - t), t the diffuse alpha
    TOP_BLENDTEXTUREALPHA = 13,
    TOP_BLENDFACTORALPHA = 14,
    TOP_BLENDTEXTUREALPHAPM = 15,   // a + b (1 - t)
    TOP_BLENDCURRENTALPHA = 16,
    TOP_PREMODULATE = 17,                 // a; the next stage's TA_CURRENT is multiplied by that stage's texture
    TOP_MODULATEALPHA_ADDCOLOR = 18,      // a + a.alpha b
    TOP_MODULATECOLOR_ADDALPHA = 19,      // a b + a.alpha
    TOP_MODULATEINVALPHA_ADDCOLOR = 20,   // a + (1 - a.alpha) b
    TOP_MODULATEINVCOLOR_ADDALPHA = 21,   // (1 - a) b + a.alpha
    TOP_BUMPENVMAP = 22,   // red and green, signed and through TSS_BUMPENVMAT, shift the next stage's coordinates
    TOP_BUMPENVMAPLUMINANCE = 23,   // ... and blue, scaled and offset, dims what it reads
    TOP_DOTPRODUCT3 = 24,           // of signed colours, into all four channels
    TOP_MULTIPLYADD = 25,           // arg0 + a b
    TOP_LERP = 26,                  // a arg0 + b (1 - arg0)
};

constexpr bool gpu_IsBumpOp(uint32_t op) { return op == TOP_BUMPENVMAP || op == TOP_BUMPENVMAPLUMINANCE; }

enum GpuArgument : uint32_t {
    TA_DIFFUSE = 0,
    TA_CURRENT = 1,
    TA_TEXTURE = 2,
    TA_TFACTOR = 3,
    TA_SPECULAR = 4,
    TA_TEMP = 5,
    TA_SELECTMASK = 0x0f,
    TA_COMPLEMENT = 0x10,
    TA_ALPHAREPLICATE = 0x20,
};

enum GpuCoordinateSource : uint32_t {   // or a coordinate set of the vertex, 0 to 7
    TCI_CAMERASPACENORMAL = 0x10000,
    TCI_CAMERASPACEPOSITION = 0x20000,
    TCI_CAMERASPACEREFLECTION = 0x30000,
};

enum GpuTextureTransform : uint32_t {
    TTFF_DISABLE = 0,
    TTFF_COUNT2 = 2,
    TTFF_COUNT3 = 3,
    TTFF_COUNT4 = 4,
    TTFF_PROJECTED = 0x100,   // divided by the last counted coordinate
};

enum GpuSamplerState : uint32_t {
    SAMP_ADDRESSU = 1,
    SAMP_ADDRESSV = 2,
    SAMP_ADDRESSW = 3,
    SAMP_BORDERCOLOR = 4,
    SAMP_MAGFILTER = 5,
    SAMP_MINFILTER = 6,
    SAMP_MIPFILTER = 7,
    SAMP_MIPMAPLODBIAS = 8,   // float bits
    SAMP_MAXMIPLEVEL = 9,     // the largest level that may be used
    SAMP_MAXANISOTROPY = 10,
    SAMP_COUNT = 14,
};
enum GpuAddress : uint32_t { ADDRESS_WRAP = 1, ADDRESS_MIRROR = 2, ADDRESS_CLAMP = 3, ADDRESS_BORDER = 4 };
enum GpuFilter : uint32_t { TEXF_NONE = 0, TEXF_POINT = 1, TEXF_LINEAR = 2, TEXF_ANISOTROPIC = 3 };

enum GpuBlend : uint32_t {
    BLEND_ZERO = 1,
    BLEND_ONE = 2,
    BLEND_SRCCOLOR = 3,
    BLEND_INVSRCCOLOR = 4,
    BLEND_SRCALPHA = 5,
    BLEND_INVSRCALPHA = 6,
    BLEND_DESTALPHA = 7,
    BLEND_INVDESTALPHA = 8,
    BLEND_DESTCOLOR = 9,
    BLEND_INVDESTCOLOR = 10,
    BLEND_SRCALPHASAT = 11,
};
enum GpuBlendOp : uint32_t {
    BLENDOP_ADD = 1,
    BLENDOP_SUBTRACT = 2,
    BLENDOP_REVSUBTRACT = 3,
    BLENDOP_MIN = 4,
    BLENDOP_MAX = 5,
};
enum GpuCompare : uint32_t {
    CMP_NEVER = 1,
    CMP_LESS = 2,
    CMP_EQUAL = 3,
    CMP_LESSEQUAL = 4,
    CMP_GREATER = 5,
    CMP_NOTEQUAL = 6,
    CMP_GREATEREQUAL = 7,
    CMP_ALWAYS = 8,
};
enum GpuStencilOp : uint32_t {
    STENCILOP_KEEP = 1,
    STENCILOP_ZERO = 2,
    STENCILOP_REPLACE = 3,
    STENCILOP_INCRSAT = 4,
    STENCILOP_DECRSAT = 5,
    STENCILOP_INVERT = 6,
    STENCILOP_INCR = 7,
    STENCILOP_DECR = 8,
};
enum GpuCull : uint32_t { CULL_NONE = 1, CULL_CW = 2, CULL_CCW = 3 };   // which winding, as seen on screen, is left out
enum GpuFogMode : uint32_t { FOG_NONE = 0, FOG_EXP = 1, FOG_EXP2 = 2, FOG_LINEAR = 3 };
enum GpuColorSource : uint32_t { MCS_MATERIAL = 0, MCS_COLOR1 = 1, MCS_COLOR2 = 2 };   // the vertex's diffuse, specular

enum GpuPrimitive : uint32_t {
    PT_LINELIST = 2,
    PT_LINESTRIP = 3,
    PT_TRIANGLELIST = 4,
    PT_TRIANGLESTRIP = 5,
    PT_TRIANGLEFAN = 6,
};

enum GpuTransform : uint32_t {
    TS_VIEW = 2,
    TS_PROJECTION = 3,
    TS_TEXTURE0 = 16,   // plus the stage
    TS_WORLD = 256,
};

// Vertex format codes: the sum of what a vertex holds, in this order, plus 0x100 for each coordinate pair.
// A set of three coordinates adds 1 << (16 + 2 x set), one of four 2 <<, a single number 3 <<.
enum GpuVertexFormat : uint32_t {
    FVF_XYZ = 0x002,
    FVF_XYZRHW = 0x004,   // pre-transformed: pixels, depth, reciprocal w
    FVF_NORMAL = 0x010,
    FVF_DIFFUSE = 0x040,
    FVF_SPECULAR = 0x080,
    FVF_TEX1 = 0x100,
    FVF_TEX2 = 0x200,
    FVF_TEX3 = 0x300,
    FVF_TEX4 = 0x400,
    FVF_TEXCOUNT_MASK = 0xf00,
};

enum GpuClear : uint32_t { CLEAR_TARGET = 1, CLEAR_ZBUFFER = 2, CLEAR_STENCIL = 4 };

enum GpuUsage : uint32_t {
    USAGE_RENDERTARGET = 0x1,
    USAGE_DEPTHSTENCIL = 0x2,
    USAGE_WRITEONLY = 0x8,
    USAGE_SOFTWAREPROCESSING = 0x10,   // no effect here
    USAGE_DYNAMIC = 0x200,
};

enum GpuLock : uint32_t {
    LOCK_PLAIN = 0,   // the bytes outside the range keep their value; earlier draws are not affected
    LOCK_READONLY = 0x10,
    LOCK_NOSYSLOCK = 0x800,      // no effect here
    LOCK_NOOVERWRITE = 0x1000,   // the caller promises not to touch what earlier draws use
    LOCK_DISCARD = 0x2000,       // fresh memory; earlier draws keep the old
};

enum GpuLightType : uint32_t { LIGHT_POINT = 1, LIGHT_SPOT = 2, LIGHT_DIRECTIONAL = 3 };

// Elements of a vertex declaration.
enum GpuElementType : uint8_t {
    DECL_FLOAT1 = 0,
    DECL_FLOAT2 = 1,
    DECL_FLOAT3 = 2,
    DECL_FLOAT4 = 3,
    DECL_COLOR = 4,    // 0xAARRGGBB, read as red, green, blue, alpha of 0 to 1
    DECL_UBYTE4 = 5,   // four bytes, read as 0 to 255
};
enum GpuElementUsage : uint8_t {
    USE_POSITION = 0,
    USE_BLENDWEIGHT = 1,
    USE_BLENDINDICES = 2,
    USE_NORMAL = 3,
    USE_TEXCOORD = 5,
    USE_TANGENT = 6,
    USE_BINORMAL = 7,
    USE_POSITIONT = 9,
    USE_COLOR = 10,
};
