/*
 * Holds the starting values of the device state record and the few operations on it that need
 * logic. The constructor fills the render, stage and sampler tables, Transform finds the matrix
 * for a number, and Enable maintains the list of lit lights. Counting vertices for a draw stands
 * apart and uses none of that state.
 */
#include "platform/gpu/gpu_states.h"
#include <algorithm>

GpuStates::GpuStates() {
    // The tables are zeroed by their member initialisers, so only states that start at something
    // other than 0 need a line here.
    render[RS_ZENABLE] = 1;
    render[RS_ZWRITEENABLE] = 1;
    render[RS_SRCBLEND] = BLEND_ONE;
    render[RS_DESTBLEND] = BLEND_ZERO;
    render[RS_CULLMODE] = CULL_CCW;
    render[RS_ZFUNC] = CMP_LESSEQUAL;
    render[RS_ALPHAFUNC] = CMP_ALWAYS;
    // The table holds 32-bit integers, so float states are stored by their bits: 1.0 as
    // 0x3f800000, not as 1.
    render[RS_FOGEND] = std::bit_cast<uint32_t>(1.0f);
    render[RS_FOGDENSITY] = std::bit_cast<uint32_t>(1.0f);
    render[RS_STENCILFAIL] = render[RS_STENCILZFAIL] = render[RS_STENCILPASS] = STENCILOP_KEEP;
    render[RS_STENCILFUNC] = CMP_ALWAYS;
    render[RS_STENCILMASK] = render[RS_STENCILWRITEMASK] = 0xffffffff;
    render[RS_TEXTUREFACTOR] = 0xffffffff;
    render[RS_CLIPPING] = 1;
    render[RS_LIGHTING] = 1;
    render[RS_COLORVERTEX] = 1;
    render[RS_LOCALVIEWER] = 1;
    render[RS_DIFFUSEMATERIALSOURCE] = MCS_COLOR1;
    render[RS_SPECULARMATERIALSOURCE] = MCS_COLOR2;
    render[RS_COLORWRITEENABLE] = 0xf;
    render[RS_BLENDOP] = BLENDOP_ADD;
    for (uint32_t i = 0; i < GPU_STAGES; ++i) {
        auto& s = stage[i];
        // Only the first stage starts with operations switched on.
        s[TSS_COLOROP] = i == 0 ? TOP_MODULATE : TOP_DISABLE;
        s[TSS_ALPHAOP] = i == 0 ? TOP_SELECTARG1 : TOP_DISABLE;
        s[TSS_COLORARG1] = s[TSS_ALPHAARG1] = TA_TEXTURE;
        s[TSS_COLORARG2] = s[TSS_ALPHAARG2] = TA_CURRENT;
        s[TSS_COLORARG0] = s[TSS_ALPHAARG0] = TA_CURRENT;
        s[TSS_RESULTARG] = TA_CURRENT;
        // Each stage starts with the coordinate set of its own number.
        s[TSS_TEXCOORDINDEX] = i;
        auto& t = sampler[i];
        t[SAMP_ADDRESSU] = t[SAMP_ADDRESSV] = t[SAMP_ADDRESSW] = ADDRESS_WRAP;
        t[SAMP_MAGFILTER] = t[SAMP_MINFILTER] = TEXF_POINT;
        t[SAMP_MAXANISOTROPY] = 1;
        textureMatrix[i] = math_FloatIdentity();
    }
    world = view = projection = math_FloatIdentity();
}

// The pointer leads into this record: writing through it changes the state, and it lasts only as
// long as the record.
Mat4* GpuStates::Transform(uint32_t transform) {
    if (transform == TS_WORLD) return &world;
    if (transform == TS_VIEW) return &view;
    if (transform == TS_PROJECTION) return &projection;
    if (transform >= TS_TEXTURE0 && transform < TS_TEXTURE0 + GPU_STAGES)
        return &textureMatrix[transform - TS_TEXTURE0];
    return nullptr;
}

void GpuStates::Enable(int light, bool on) {
    auto at = std::find(lit.begin(), lit.end(), light);
    // Enabling a lit light again keeps its place. Switching it off and on moves it to the end: 2,
    // 5 becomes 5, 2.
    if (on && at == lit.end()) lit.push_back(light);
    if (!on && at != lit.end()) lit.erase(at);
}

int gpu_VertexCount(uint32_t type, int primitives) {
    // Without this, a strip of no triangles would still ask for 2 vertices.
    if (primitives <= 0) return 0;
    switch (type) {
    case PT_LINELIST:
        return primitives * 2;
    case PT_LINESTRIP:
        return primitives + 1;
    case PT_TRIANGLELIST:
        return primitives * 3;
    case PT_TRIANGLESTRIP:
    case PT_TRIANGLEFAN:
        // After the first triangle each further one adds a single vertex: 4 triangles take 6,
        // against 12 in a list.
        return primitives + 2;
    default:
        return 0;
    }
}
