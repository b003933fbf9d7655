// Post-processing passes, what the effects are made of: materials, copies of the back buffer, and passes that draw one
// texture into a target or over the frame, sampling it at several places at once. For the files of this folder.
#pragma once
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/ghw/resource/target.h"

inline constexpr int SMALL_TARGET = 256;
inline constexpr int SOURCE_SLOT = 1;   // of the texture slots: what a pass reads

enum FxMaterial {
    FX_DOWN,          // the taps' average, with its brightness as alpha
    FX_BLEND,         // the average over the frame, as much as constant 0's alpha says
    FX_GLOW_WEIGHT,   // what is bright
    FX_GLOW_ADD,      // the nearer taps more, added
    FX_AVERAGE_ADD,
    FX_BOX,   // the average over the frame, by the vertices' alpha
    FX_THERMAL,
    FX_SCANLINES,
    FX_MATERIALS
};

enum FxShape {
    SHAPE_TAPS = 1,     // around the texel
    SHAPE_LINE = 2,     // away from it
    SHAPE_RADIAL = 3,   // from there to the middle
    SHAPE_NOISE = 4,    // a random part of a small texture, pixel for pixel
    SHAPE_EDGES = 5,    // only a frame round the middle
};

struct FrameFxPass {
    GTexture* source;
    float texel;           // half of one of the source
    GTexRT* destination;   // null: over the frame
    FxMaterial material;
    FxShape shape;
    float radius = 0;               // of the taps, in parts of the source
    int angle = 0, angleStep = 0;   // degrees, of the first pass and between two
    int count = 1;
    bool aspect = false;   // the taps keep their distance on a wide screen
    uint32_t color = 0x808080;
    int alpha = 255;   // of the simple form
};

struct FrameFxState {
    GTexRT *copy = nullptr, *a = nullptr, *b = nullptr;
    GpuSurface altBuffer;
    GMaterial* materials[FX_MATERIALS] = {};
    GTexture* scanlines = nullptr;
    GDynamicVB vertices;
    bool shaders = false;
    bool off = false, glowOff = false;   // after too many failures
    int failedBackBuffers = 0, failedSurfaces = 0, failedCopies = 0, failedSelections = 0;
    int pointRetries = 0;            // only counted
    uint32_t filter = TEXF_LINEAR;   // of copies: point once linear ones have failed
    int copySide = 0;                // the shorter one
};
extern FrameFxState frameFx;

void framefx_Transfer(const FrameFxPass& pass);
// The back buffer into the copy and, when asked, from there into target A. 0, or a negative code.
int framefx_CopyBackBuffer(bool downsample);
int framefx_CopyAltBuffer();
void framefx_RestoreAltBuffer();
// Draws only what glows, into the alternate buffer; false when it cannot be selected.
bool framefx_RenderGlowSources();
