// Which shaders the present state needs.
#include "platform/gpu/gl/gldevice.h"

// Which arguments an operation reads: bit 0 to 2.
static uint32_t ArgumentsOf(uint32_t op) {
    // Bit 1 stands for argument 1 and bit 2 for argument 2, so 2 and 4 read one of them, 6 reads
    // both and 7 adds argument 0.
    if (op == TOP_SELECTARG1 || op == TOP_PREMODULATE) return 2;
    if (op == TOP_SELECTARG2) return 4;
    return op == TOP_MULTIPLYADD || op == TOP_LERP ? 7 : 6;
}

// Settles where a stage's coordinates come from, how many numbers reach the pixel side and whether
// they are divided by the last. MakeKey calls it just for stages that read coordinates.
void GlDevice::AddCoordinate(GlKey* key, int stage, GlTextureUse use, bool ownVertex, bool ownPixel) const {
    GlStageKey& k = key->stage[stage];
    uint32_t flags = s_.stage[static_cast<size_t>(stage)][TSS_TEXTURETRANSFORMFLAGS],
             source = s_.stage[static_cast<size_t>(stage)][TSS_TEXCOORDINDEX];
    uint32_t count = flags & 7;
    if (ownVertex) {
        k.projected = flags & TTFF_PROJECTED && !ownPixel;
        // An own pixel shader gets four numbers, undivided. Otherwise a projected stage passes 3
        // or 4, a plain texture 2, and cubes and volumes 3.
        k.numbers = ownPixel ? 4 : k.projected ? (count == 3 ? 3 : 4) : use == READ_PLAIN ? 2 : 3;
        return;
    }
    // The upper half of the value picks a generated coordinate, the low three bits a set from the
    // vertex: 0x20001 gives SOURCE_POSITION. Pre-transformed vertices take a set in either case.
    uint32_t generated = key->preTransformed ? 0 : source >> 16;
    k.source = generated == 1   ? SOURCE_NORMAL
               : generated == 2 ? SOURCE_POSITION
               : generated == 3 ? SOURCE_REFLECTION
                                : static_cast<GlSource>(source & 7);
    uint8_t have = generated ? 3 : layout_->setNumbers[source & 7];
    if (!generated) key->setNumbers[source & 7] = have;
    k.transformed = count != 0 && !key->preTransformed;
    if (k.transformed) have = static_cast<uint8_t>(count);
    // After a transform, count says how many numbers there are. With count 3 and the projected
    // flag a plain texture gets 3 numbers, divided; with count 2 it gets 2, and nothing is
    // divided.
    k.projected = flags & TTFF_PROJECTED && have >= 3;
    k.numbers = k.projected ? have : use == READ_PLAIN && !ownPixel ? 2 : std::max<uint8_t>(ownPixel ? 2 : 3, have);
    if (use != READ_PLAIN && !ownPixel) k.numbers = 3, k.projected = 0;
}

GlKey GlDevice::MakeKey() const {
    // Starts from zeros, and fields that don't matter stay so. Otherwise leftover state would give
    // a different key for the same shaders.
    GlKey key{};
    auto& r = s_.render;
    const GlLayout& l = *layout_;
    key.preTransformed = l.preTransformed;
    const auto* program = static_cast<const GlOwnProgram*>(s_.program.get());
    const auto* vertexShader = program ? nullptr : static_cast<const GlShader*>(s_.vertexShader.get());
    const auto* pixelShader = program ? nullptr : static_cast<const GlShader*>(s_.pixelShader.get());
    // Pre-transformed vertices skip the vertex shader, so the fixed path takes them even with a
    // program; its pixel half still counts.
    bool ownVertex = (program || vertexShader) && !l.preTransformed, ownPixel = program || pixelShader;
    if (program) key.program = program->vertexNumber;   // even where fixed vertices take its place
    if (ownVertex) key.vertexShader = program ? program->vertexNumber : vertexShader->number;
    if (ownPixel) key.pixelShader = program ? program->pixelNumber : pixelShader->number;

    if (ownPixel) {
        uint32_t read = program ? program->coordinates : pixelShader->coordinates;
        for (int i = 0; i < GPU_STAGES; ++i)
            if (read >> i & 1) AddCoordinate(&key, i, READ_PLAIN, ownVertex, /*ownPixel=*/true);
    }
    for (int i = 0; i < GPU_STAGES && !ownPixel; ++i) {
        const auto& s = s_.stage[static_cast<size_t>(i)];
        // The first disabled stage ends the chain, whatever later ones hold.
        if (s[TSS_COLOROP] <= TOP_DISABLE) break;
        GlStageKey& k = key.stage[i];
        k.colorOp = static_cast<uint8_t>(s[TSS_COLOROP]);
        // 0 means no alpha operation of its own. With TOP_DOTPRODUCT3 the colour result covers
        // alpha too, so what is set there is left out.
        k.alphaOp = s[TSS_ALPHAOP] <= TOP_DISABLE || k.colorOp == TOP_DOTPRODUCT3
                        ? uint8_t{0}
                        : static_cast<uint8_t>(s[TSS_ALPHAOP]);
        k.toTemp = s[TSS_RESULTARG] == TA_TEMP;
        bool reads = k.colorOp == TOP_BLENDTEXTUREALPHA || k.colorOp == TOP_BLENDTEXTUREALPHAPM ||
                     k.alphaOp == TOP_BLENDTEXTUREALPHA || k.alphaOp == TOP_BLENDTEXTUREALPHAPM;
        static constexpr uint32_t colorArgs[3] = {TSS_COLORARG0, TSS_COLORARG1, TSS_COLORARG2};
        static constexpr uint32_t alphaArgs[3] = {TSS_ALPHAARG0, TSS_ALPHAARG1, TSS_ALPHAARG2};
        for (uint32_t a = 0; a < 3; ++a) {
            if (ArgumentsOf(k.colorOp) >> a & 1) k.colorArg[a] = static_cast<uint8_t>(s[colorArgs[a]]);
            if (k.alphaOp && ArgumentsOf(k.alphaOp) >> a & 1) k.alphaArg[a] = static_cast<uint8_t>(s[alphaArgs[a]]);
            reads |= (k.colorArg[a] & TA_SELECTMASK) == TA_TEXTURE || (k.alphaArg[a] & TA_SELECTMASK) == TA_TEXTURE;
        }
        // A premultiplying stage multiplies by the texture of the stage after it, so that one has
        // to be read even if its own arguments don't ask for it.
        if (i > 0) reads |= key.stage[i - 1].colorOp == TOP_PREMODULATE || key.stage[i - 1].alphaOp == TOP_PREMODULATE;
        if (!reads && !gpu_IsBumpOp(k.colorOp)) continue;
        const GpuTextureRef& texture = s_.textures[static_cast<size_t>(i)];
        k.texture = !texture                                       ? READ_WHITE
                    : texture->info.kind == GpuTextureKind::Cube   ? READ_CUBE
                    : texture->info.kind == GpuTextureKind::Volume ? READ_VOLUME
                                                                   : READ_PLAIN;
        if (texture) AddCoordinate(&key, i, static_cast<GlTextureUse>(k.texture), ownVertex, /*ownPixel=*/false);
    }

    key.hasDiffuse = l.hasDiffuse && !ownVertex, key.hasSpecular = l.hasSpecular && !ownVertex;
    if (r[RS_LIGHTING] && !ownVertex && !l.preTransformed) {
        key.lighting = 1;
        static constexpr uint32_t sources[4] = {RS_DIFFUSEMATERIALSOURCE, RS_AMBIENTMATERIALSOURCE,
                                                RS_SPECULARMATERIALSOURCE, RS_EMISSIVEMATERIALSOURCE};
        for (int i = 0; i < 4; ++i) {
            uint32_t from = r[RS_COLORVERTEX] ? r[sources[i]] : uint32_t{MCS_MATERIAL};
            if ((from == MCS_COLOR1 && l.hasDiffuse) || (from == MCS_COLOR2 && l.hasSpecular))
                key.sources[i] = static_cast<uint8_t>(from);
        }
        key.highlights = r[RS_SPECULARENABLE] != 0;
        key.localViewer = key.highlights && r[RS_LOCALVIEWER];
        key.normalize = r[RS_NORMALIZENORMALS] != 0;
    }
    if (r[RS_FOGENABLE]) {
        static constexpr uint8_t vertexFogs[4] = {VFOG_NONE, VFOG_EXP, VFOG_EXP2, VFOG_LINEAR};
        // Table fog comes first and leaves vertexFog at 0. In both modes the & 3 keeps the value
        // to four choices, which is the size of vertexFogs.
        if (r[RS_FOGTABLEMODE])
            key.tableFog = static_cast<uint8_t>(r[RS_FOGTABLEMODE] & 3);
        else if (l.preTransformed)
            key.vertexFog = VFOG_SPECULAR;
        else if (ownVertex)
            key.vertexFog = VFOG_SHADER;
        else
            key.vertexFog = vertexFogs[r[RS_FOGVERTEXMODE] & 3];
        key.rangeFog = key.vertexFog >= VFOG_LINEAR && key.vertexFog <= VFOG_EXP2 && r[RS_RANGEFOGENABLE];
    }
    // CMP_ALWAYS lets every pixel through, so it counts as no test. The reference value is a
    // uniform and stays out of the key.
    if (r[RS_ALPHATESTENABLE] && r[RS_ALPHAFUNC] >= CMP_NEVER && r[RS_ALPHAFUNC] < CMP_ALWAYS)
        key.alphaTest = static_cast<uint8_t>(r[RS_ALPHAFUNC]);
    // Asks for a source of specular colour: the vertex, the lighting or an own vertex shader. An
    // own pixel shader does its own adding.
    key.addSpecular = r[RS_SPECULARENABLE] && !ownPixel && (l.hasSpecular || key.lighting || ownVertex);
    return key;
}
