// The device over OpenGL. State calls only note what was asked for; a draw sends what differs from the last one.
#include "platform/gpu/gl/glcontext.h"
#include "platform/gpu/gl/glprograms.h"
#include "platform/gpu/gl/glresources.h"
#include "platform/gpu/gl/glpresent.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

namespace {

// A vertex as OpenGL reads it, and what shaders need to know of it.
struct Layout {
    struct Attribute {
        GLuint index;
        GLint numbers;   // GL_BGRA: a colour
        GLenum type;
        GLboolean scaled;   // bytes to 0..1
        int offset;
    };
    std::vector<Attribute> attributes;
    uint32_t enabled = 0;   // bit GlAttribute
    uint8_t preTransformed = 0, hasNormal = 0, hasDiffuse = 0, hasSpecular = 0;
    uint8_t setNumbers[8] = {};

    void Add(GLuint index, int numbers, int* offset) {
        attributes.push_back({index, numbers, GL_FLOAT, GL_FALSE, *offset});
        *offset += numbers * 4;
        enabled |= 1u << index;
    }
    void AddColor(GLuint index, int* offset) {
        attributes.push_back({index, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, *offset});
        *offset += 4;
        enabled |= 1u << index;
    }
};

Layout LayoutOf(uint32_t fvf) {
    Layout l;
    int offset = 0;
    l.preTransformed = (fvf & 0xe) == FVF_XYZRHW;
    l.Add(A_POSITION, l.preTransformed ? 4 : 3, &offset);
    l.hasNormal = (fvf & FVF_NORMAL) != 0, l.hasDiffuse = (fvf & FVF_DIFFUSE) != 0, l.hasSpecular = (fvf & FVF_SPECULAR) != 0;
    if (l.hasNormal) l.Add(A_NORMAL, 3, &offset);
    if (l.hasDiffuse) l.AddColor(A_DIFFUSE, &offset);
    if (l.hasSpecular) l.AddColor(A_SPECULAR, &offset);
    static constexpr uint8_t numbers[4] = {2, 3, 4, 1};
    for (uint32_t i = 0; i < std::min(8u, (fvf & FVF_TEXCOUNT_MASK) >> 8); ++i) {
        l.setNumbers[i] = numbers[fvf >> (16 + 2 * i) & 3];
        l.Add(A_COORD0 + i, l.setNumbers[i], &offset);
    }
    return l;
}

Layout LayoutOf(const GpuVertexDeclaration& declaration) {
    Layout l;
    for (const GpuElement& e : declaration.elements) {
        int index = -1;
        switch (e.usage) {
        case USE_POSITIONT: l.preTransformed = 1; [[fallthrough]];
        case USE_POSITION: index = A_POSITION; break;
        case USE_BLENDWEIGHT: index = A_BLENDWEIGHT; break;
        case USE_BLENDINDICES: index = A_BLENDINDICES; break;
        case USE_NORMAL: index = A_NORMAL, l.hasNormal = 1; break;
        case USE_TANGENT: index = A_TANGENT; break;
        case USE_BINORMAL: index = A_BINORMAL; break;
        case USE_TEXCOORD:
            if (e.index < 0 || e.index > 7) continue;
            index = A_COORD0 + e.index;
            l.setNumbers[e.index] = static_cast<uint8_t>(e.type <= DECL_FLOAT4 ? e.type + 1 : 4);
            break;
        case USE_COLOR:
            index = e.index == 0 ? A_DIFFUSE : A_SPECULAR;
            (e.index == 0 ? l.hasDiffuse : l.hasSpecular) = 1;
            break;
        }
        int offset = e.offset;
        if (index < 0) continue;
        if (e.type == DECL_COLOR) l.AddColor(static_cast<GLuint>(index), &offset);
        else if (e.type <= DECL_FLOAT4) l.Add(static_cast<GLuint>(index), e.type + 1, &offset);
        else {
            l.attributes.push_back({static_cast<GLuint>(index), 4, GL_UNSIGNED_BYTE, GL_FALSE, offset});
            l.enabled |= 1u << index;
        }
    }
    return l;
}

GLenum Compare(uint32_t f) {
    static constexpr GLenum table[] = {GL_ALWAYS, GL_NEVER, GL_LESS, GL_EQUAL, GL_LEQUAL, GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    return table[f <= 8 ? f : 0];
}
GLenum StencilOp(uint32_t op) {
    static constexpr GLenum table[] = {GL_KEEP, GL_KEEP, GL_ZERO, GL_REPLACE, GL_INCR, GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
    return table[op <= 8 ? op : 0];
}
GLenum BlendFactor(uint32_t f) {
    static constexpr GLenum table[] = {GL_ONE, GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_SRC_ALPHA,
        GL_ONE_MINUS_SRC_ALPHA, GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR, GL_SRC_ALPHA_SATURATE};
    return table[f <= 11 ? f : 0];
}
GLenum BlendOp(uint32_t op) {
    static constexpr GLenum table[] = {GL_FUNC_ADD, GL_FUNC_ADD, GL_FUNC_SUBTRACT, GL_FUNC_REVERSE_SUBTRACT, GL_MIN, GL_MAX};
    return table[op <= 5 ? op : 0];
}
GLenum Primitive(uint32_t type) {
    static constexpr GLenum table[] = {GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    return table[type - PT_LINELIST];
}

void Floats(float out[4], uint32_t argb) {
    for (int i = 0; i < 3; ++i) out[i] = static_cast<float>(argb >> (16 - 8 * i) & 255) / 255.0f;
    out[3] = static_cast<float>(argb >> 24) / 255.0f;
}

// Sampler objects, one for each set of states, kept for the whole run.
struct SamplerKey {
    uint32_t states[SAMP_COUNT];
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

GLuint SamplerOf(const std::array<uint32_t, SAMP_COUNT>& states, bool levels) {
    static std::unordered_map<SamplerKey, GLuint, SamplerHash> samplers;
    SamplerKey key{{}, levels};
    std::copy(states.begin(), states.end(), key.states);
    GLuint& name = samplers[key];
    if (name) return name;
    glGenSamplers(1, &name);
    auto address = [&](GLenum to, uint32_t state) {
        static constexpr GLint table[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER};
        glSamplerParameteri(name, to, table[states[state] <= 4 ? states[state] : 0]);
    };
    address(GL_TEXTURE_WRAP_S, SAMP_ADDRESSU);
    address(GL_TEXTURE_WRAP_T, SAMP_ADDRESSV);
    address(GL_TEXTURE_WRAP_R, SAMP_ADDRESSW);
    bool smooth = states[SAMP_MINFILTER] >= TEXF_LINEAR;
    GLint min = smooth ? GL_LINEAR : GL_NEAREST;
    if (levels && states[SAMP_MIPFILTER] == TEXF_POINT) min = smooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST;
    if (levels && states[SAMP_MIPFILTER] >= TEXF_LINEAR) min = smooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR;
    glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, min);
    glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, states[SAMP_MAGFILTER] >= TEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    glSamplerParameterf(name, GL_TEXTURE_MIN_LOD, static_cast<float>(states[SAMP_MAXMIPLEVEL]));
    glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(states[SAMP_MIPMAPLODBIAS]));
    int anisotropy = std::min<int>(static_cast<int>(states[SAMP_MAXANISOTROPY]), gl_Facts().maxAnisotropy);
    if (states[SAMP_MINFILTER] == TEXF_ANISOTROPIC && anisotropy > 1)
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT, static_cast<float>(anisotropy));
    float border[4];
    Floats(border, states[SAMP_BORDERCOLOR]);
    glSamplerParameterfv(name, GL_TEXTURE_BORDER_COLOR, border);
    return name;
}

// Pixel centres lie on whole numbers, half a pixel from where OpenGL has them. Where an edge runs exactly through
// centres, the pixels to its right and below are the ones that belong to a shape. Drivers are free in this: for
// those that choose others the step is a little shorter, which makes pictures very slightly less sharp.
float toCentre = 0.5f;

enum Dirty : uint32_t {
    D_TARGET = 1, D_VIEWPORT = 2, D_DEPTH = 4, D_BLEND = 8, D_CULL = 16, D_STENCIL = 32, D_KEY = 64, D_LAYOUT = 128,
    D_ALL = 255,
};

class GlDevice : public GpuDevice {
public:
    explicit GlDevice(const GpuPresentation& presentation) {
        for (uint64_t& v : changed_) v = gl_Tick();
        glGenVertexArrays(1, &arrays_);
        glBindVertexArray(arrays_);
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        for (GLuint i = 1; i < A_COUNT; ++i) glVertexAttrib4f(i, 0, 0, 0, i >= A_COORD0 ? 1.0f : 0.0f);
        glVertexAttrib4f(A_DIFFUSE, 1, 1, 1, 1);
        presenter_.Configure(presentation);
        made_ = MakeBackBuffer(presentation);
    }
    ~GlDevice() override {
        if (gl_IsCurrent()) glDeleteVertexArrays(1, &arrays_);
    }
    int Made() const { return made_; }

    int TestCooperativeLevel() override { return GPU_OK; }
    int Reset(const GpuPresentation& presentation) override {
        presenter_.Configure(presentation);
        return MakeBackBuffer(presentation);
    }
    int64_t GetAvailableTextureMem() override { return 512ll << 20; }

    int CreateTexture(const GpuTextureInfo& info, GpuTextureRef* out) override { return gl_CreateTexture(info, out); }
    int CreateVertexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        *out = bytes > 0 ? std::make_shared<GlBuffer>(GL_ARRAY_BUFFER, bytes, usage) : nullptr;
        return *out ? GPU_OK : GPU_BAD_CALL;
    }
    int CreateIndexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        *out = bytes > 0 ? std::make_shared<GlBuffer>(GL_ELEMENT_ARRAY_BUFFER, bytes, usage) : nullptr;
        return *out ? GPU_OK : GPU_BAD_CALL;
    }
    int CreateVertexDeclaration(std::vector<GpuElement> elements, GpuVertexDeclarationRef* out) override {
        *out = std::make_shared<GlDeclaration>(std::move(elements));
        return GPU_OK;
    }
    int CreateFence(GpuFenceRef* out) override {
        *out = std::make_shared<GlFence>();
        return GPU_OK;
    }

    int WriteSurface(const GpuSurface& surface, const GpuPixels& pixels) override { return gl_WriteSurface(surface, pixels); }
    int ReadSurface(const GpuSurface& surface, GpuPixels* out) override {
        dirty_ |= D_TARGET;
        return gl_ReadSurface(surface, out);
    }
    int FilterLevels(const GpuTextureRef& texture) override { return gl_FilterLevels(texture); }
    int StretchRect(const GpuSurface& from, const GpuRect* fromRect, const GpuSurface& to, const GpuRect* toRect,
                    uint32_t filter) override {
        dirty_ |= D_TARGET;
        return gl_CopySurface(from, fromRect, to, toRect, filter);
    }

    int BeginScene() override { return GPU_OK; }
    int EndScene() override { return GPU_OK; }
    int Present(const GpuRect* rect, Window* window) override {
        dirty_ = D_ALL;
        linked_ = nullptr;
        return presenter_.Present({back_}, rect, window);
    }
    int SetGammaRamp(const uint16_t ramp[3][256]) override {
        presenter_.SetGammaRamp(ramp);
        return GPU_OK;
    }
    int Clear(const GpuRect* rect, uint32_t flags, uint32_t color, float z, uint32_t stencil) override;

    GpuSurface GetBackBuffer() override { return {back_}; }
    GpuSurface GetRenderTarget() override { return s_.target; }
    int SetRenderTarget(const GpuSurface& surface) override {
        if (!surface || !(surface.texture->info.usage & USAGE_RENDERTARGET)) return GPU_BAD_CALL;
        s_.target = surface;
        dirty_ |= D_TARGET;
        return SetViewport({0, 0, surface.Width(), surface.Height()});
    }
    GpuSurface GetDepthStencilSurface() override { return s_.depth; }
    int SetDepthStencilSurface(const GpuSurface& surface) override {
        if (surface && !(surface.texture->info.usage & USAGE_DEPTHSTENCIL)) return GPU_BAD_CALL;
        s_.depth = surface;
        dirty_ |= D_TARGET | D_DEPTH | D_STENCIL;
        return GPU_OK;
    }
    int GetViewport(GpuViewport* out) override {
        *out = s_.viewport;
        return GPU_OK;
    }
    int SetViewport(const GpuViewport& viewport) override {
        if (viewport.width < 0 || viewport.height < 0) return GPU_BAD_CALL;
        if (viewport == s_.viewport) return GPU_OK;
        s_.viewport = viewport;
        dirty_ |= D_VIEWPORT;
        Change(U_CLIP), Change(U_FIX);
        return GPU_OK;
    }

    void SetRenderState(uint32_t state, uint32_t value) override;
    void SetTextureStageState(int stage, uint32_t state, uint32_t value) override {
        if (stage < 0 || stage >= GPU_STAGES || state >= TSS_COUNT) return;
        uint32_t& now = s_.stage[static_cast<size_t>(stage)][state];
        if (now == value) return;
        now = value;
        dirty_ |= D_KEY;
    }
    void SetSamplerState(int stage, uint32_t state, uint32_t value) override {
        if (stage < 0 || stage >= GPU_STAGES || state >= SAMP_COUNT) return;
        uint32_t& now = s_.sampler[static_cast<size_t>(stage)][state];
        if (now == value) return;
        now = value;
        samplersDirty_ |= 1u << stage;
    }
    void SetTexture(int stage, const GpuTextureRef& texture) override {
        if (stage < 0 || stage >= GPU_STAGES) return;
        GpuTextureRef& now = s_.textures[static_cast<size_t>(stage)];
        if (now == texture) return;
        if (!now || !texture || now->info.kind != texture->info.kind) dirty_ |= D_KEY;
        if (!now || !texture || (now->info.levels > 1) != (texture->info.levels > 1)) samplersDirty_ |= 1u << stage;
        texturesDirty_ |= 1u << stage;
        now = texture;
    }
    void SetTransform(uint32_t transform, const Mat4& matrix) override {
        Mat4* now = s_.Transform(transform);
        if (!now || *now == matrix) return;
        *now = matrix;
        if (transform >= TS_TEXTURE0 && transform < TS_TEXTURE0 + GPU_STAGES) {
            Change(static_cast<GlUniform>(U_TEXTURE0 + transform - TS_TEXTURE0));
            return;
        }
        Change(U_CLIP);
        if (transform == TS_PROJECTION) return;
        Change(U_EYE), Change(U_NORMAL);
        if (transform == TS_VIEW) Change(U_LIGHTS);
    }
    Mat4 GetTransform(uint32_t transform) override {
        Mat4* at = s_.Transform(transform);
        return at ? *at : math_FloatIdentity();
    }
    void SetMaterial(const GpuMaterial& material) override {
        if (s_.material == material) return;
        s_.material = material;
        Change(U_MATERIAL);
    }
    void SetLight(int index, const GpuLight& light) override {
        if (index < 0 || light.type < LIGHT_POINT || light.type > LIGHT_DIRECTIONAL) return;
        s_.lights[index] = light;
        if (std::find(s_.lit.begin(), s_.lit.end(), index) == s_.lit.end()) return;
        dirty_ |= D_KEY;   // its kind may be another
        Change(U_LIGHTS);
    }
    void LightEnable(int index, bool on) override {
        bool was = std::find(s_.lit.begin(), s_.lit.end(), index) != s_.lit.end();
        if (index < 0 || was == on) return;
        s_.lights.try_emplace(index, GpuLight{.diffuse = {1, 1, 1, 0}, .direction = {0, 0, 1}});
        s_.Enable(index, on);
        dirty_ |= D_KEY;
        Change(U_LIGHTS);
    }
    void SetSoftwareVertexProcessing(bool) override {}
    int ValidateDevice(int* passes) override {
        *passes = 1;
        return GPU_OK;
    }

    int CreateShader(GpuShaderKind kind, std::string_view text, GpuShaderRef* out, std::string* errors) override {
        return gl_CreateShader(kind, text, out, errors);
    }
    void SetVertexShader(const GpuShaderRef& shader) override { SetShader(&s_.vertexShader, shader, GpuShaderKind::Vertex); }
    void SetPixelShader(const GpuShaderRef& shader) override { SetShader(&s_.pixelShader, shader, GpuShaderKind::Pixel); }
    void SetVertexShaderConstantF(int first, const float* values, int count) override {
        SetConstants(s_.vertexConstants, first, values, count, U_VERTEXC);
    }
    void SetPixelShaderConstantF(int first, const float* values, int count) override {
        SetConstants(s_.pixelConstants, first, values, count, U_PIXELC);
    }
    int CreateProgram(std::string_view vertexText, std::string_view pixelText, GpuProgramRef* out, std::string* errors) override {
        return gl_CreateProgram(vertexText, pixelText, out, errors);
    }
    void SetProgram(const GpuProgramRef& program) override {
        if (s_.program == program) return;
        s_.program = program;
        dirty_ |= D_KEY;
    }

    void SetFVF(uint32_t format) override {
        if (s_.fvf == format && !s_.declaration) return;
        s_.fvf = format;
        s_.declaration = nullptr;
        auto at = layouts_.find(format);
        if (at == layouts_.end()) at = layouts_.emplace(format, LayoutOf(format)).first;
        SetLayout(&at->second);
    }
    void SetVertexDeclaration(const GpuVertexDeclarationRef& declaration) override {
        if (s_.declaration == declaration) return;
        s_.fvf = 0;
        s_.declaration = declaration;
        SetLayout(declaration ? &static_cast<GlDeclaration*>(declaration.get())->layout : &nothing_);
    }
    void SetStreamSource(const GpuBufferRef& buffer, int offset, int stride) override {
        if (s_.stream == buffer && s_.streamOffset == offset && s_.stride == stride) return;
        s_.stream = buffer, s_.streamOffset = offset, s_.stride = stride;
        dirty_ |= D_LAYOUT;
    }
    void SetIndices(const GpuBufferRef& buffer) override {
        if (s_.indices == buffer) return;
        s_.indices = buffer;
        indicesDirty_ = true;
    }

    int DrawPrimitive(uint32_t type, int start, int count) override;
    int DrawIndexedPrimitive(uint32_t type, int base, int minIndex, int vertices, int start, int count) override;
    int DrawPrimitiveUP(uint32_t type, int count, const void* vertices, int stride) override;
    int DrawIndexedPrimitiveUP(uint32_t type, int minIndex, int vertexCount, int count, const uint16_t* indices,
                               const void* vertices, int stride) override;

private:
    struct GlDeclaration : GpuVertexDeclaration {
        explicit GlDeclaration(std::vector<GpuElement> e) : GpuVertexDeclaration(std::move(e)), layout(LayoutOf(*this)) {}
        Layout layout;
    };
    struct GlFence : GpuFence {
        ~GlFence() override {
            if (sync && gl_IsCurrent()) glDeleteSync(sync);
        }
        int Issue() override {
            if (sync) glDeleteSync(sync);
            sync = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
            return sync ? GPU_OK : GPU_FAILED;
        }
        int Poll() override {
            if (!sync) return GPU_OK;
            GLenum now = glClientWaitSync(sync, GL_SYNC_FLUSH_COMMANDS_BIT, 0);
            return now == GL_TIMEOUT_EXPIRED ? GPU_PENDING : GPU_OK;
        }
        GLsync sync = nullptr;
    };

    void Change(GlUniform what) { changed_[what] = gl_Tick(); }
    void SetLayout(const Layout* layout) {
        layout_ = layout;
        dirty_ |= D_LAYOUT | D_KEY;
    }
    void SetShader(GpuShaderRef* now, const GpuShaderRef& shader, GpuShaderKind kind) {
        if (*now == shader || (shader && shader->kind != kind)) return;
        *now = shader;
        dirty_ |= D_KEY;
    }
    template <class Registers>
    void SetConstants(Registers& to, int first, const float* values, int count, GlUniform uniform) {
        if (first < 0 || count <= 0 || first + count > static_cast<int>(to.size())) return;
        size_t bytes = static_cast<size_t>(count) * sizeof to[0];
        if (std::memcmp(&to[static_cast<size_t>(first)], values, bytes) == 0) return;
        std::memcpy(&to[static_cast<size_t>(first)], values, bytes);
        Change(uniform);
    }

    int MakeBackBuffer(const GpuPresentation& presentation);
    GlKey MakeKey() const;
    void AddCoordinate(GlKey* key, int stage, GlTextureUse use, bool ownVertex, bool ownPixel) const;
    void Attach(GLuint vertices, int offset, int stride);
    bool Prepare();
    void ApplyDepth();
    void ApplyBlend();
    void ApplyStencil();
    void ApplyTextures(uint32_t stages);
    void Send(GlUniform what, GLint location);
    void SendLights(GLint location);
    int Indexed(uint32_t type, int base, int minIndex, int vertices, int offset, int count);

    GpuStates s_;
    GpuTextureRef back_, backDepth_;
    Presenter presenter_;
    int made_ = GPU_OK;
    GLuint arrays_ = 0;

    uint32_t dirty_ = D_ALL;
    uint32_t texturesDirty_ = 0xff, samplersDirty_ = 0xff;   // by stage
    uint64_t changed_[U_COUNT];                              // when each uniform's sources changed last
    GlLinked* linked_ = nullptr;
    bool preTransformed_ = false;                            // what depth range and clipping are set for

    const Layout nothing_;
    const Layout* layout_ = &nothing_;
    std::unordered_map<uint32_t, Layout> layouts_;           // by vertex format code
    uint32_t enabled_ = 0;                                   // attribute arrays
    bool indicesDirty_ = true;
    GlStream vertexStream_{GL_ARRAY_BUFFER, 1 << 20}, indexStream_{GL_ELEMENT_ARRAY_BUFFER, 1 << 18};
};

int GlDevice::MakeBackBuffer(const GpuPresentation& p) {
    back_ = backDepth_ = nullptr;
    s_.target = s_.depth = {};
    GpuTextureInfo info{.width = p.width, .height = p.height, .format = p.format, .usage = USAGE_RENDERTARGET, .samples = p.samples};
    int result = CreateTexture(info, &back_);
    info.format = p.depthFormat, info.usage = USAGE_DEPTHSTENCIL;
    if (result == GPU_OK && p.depthFormat != FMT_UNKNOWN) result = CreateTexture(info, &backDepth_);
    if (result != GPU_OK) return result;
    dirty_ = D_ALL;
    SetRenderTarget({back_});
    SetDepthStencilSurface({backDepth_});
    return Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL, 0xff000000, 1.0f, 0);
}

void GlDevice::SetRenderState(uint32_t state, uint32_t value) {
    if (state >= RS_COUNT || s_.render[state] == value) return;
    s_.render[state] = value;
    switch (state) {
    case RS_ZENABLE:
    case RS_ZWRITEENABLE:
    case RS_ZFUNC: dirty_ |= D_DEPTH; break;
    case RS_ALPHABLENDENABLE:
    case RS_SRCBLEND:
    case RS_DESTBLEND:
    case RS_BLENDOP:
    case RS_COLORWRITEENABLE: dirty_ |= D_BLEND; break;
    case RS_CULLMODE: dirty_ |= D_CULL; break;
    case RS_STENCILENABLE:
    case RS_STENCILFAIL:
    case RS_STENCILZFAIL:
    case RS_STENCILPASS:
    case RS_STENCILFUNC:
    case RS_STENCILREF:
    case RS_STENCILMASK:
    case RS_STENCILWRITEMASK: dirty_ |= D_STENCIL; break;
    case RS_TEXTUREFACTOR: Change(U_FACTOR); break;
    case RS_ALPHAREF: Change(U_ALPHAREF); break;
    case RS_FOGCOLOR: Change(U_FOGCOLOR); break;
    case RS_FOGSTART:
    case RS_FOGEND:
    case RS_FOGDENSITY: Change(U_FOG); break;
    case RS_AMBIENT: Change(U_MATERIAL); break;
    default: dirty_ |= D_KEY; break;
    }
}

// ---- Choosing the shaders ----

// Which arguments an operation reads: bit 0 to 2.
uint32_t ArgumentsOf(uint32_t op) {
    if (op == TOP_SELECTARG1 || op == TOP_PREMODULATE) return 2;
    if (op == TOP_SELECTARG2) return 4;
    return op == TOP_MULTIPLYADD || op == TOP_LERP ? 7 : 6;
}

void GlDevice::AddCoordinate(GlKey* key, int stage, GlTextureUse use, bool ownVertex, bool ownPixel) const {
    GlStageKey& k = key->stage[stage];
    uint32_t flags = s_.stage[static_cast<size_t>(stage)][TSS_TEXTURETRANSFORMFLAGS], source = s_.stage[static_cast<size_t>(stage)][TSS_TEXCOORDINDEX];
    uint32_t count = flags & 7;
    if (ownVertex) {
        k.projected = flags & TTFF_PROJECTED && !ownPixel;
        k.numbers = ownPixel ? 4 : k.projected ? (count == 3 ? 3 : 4) : use == READ_PLAIN ? 2 : 3;
        return;
    }
    uint32_t generated = key->preTransformed ? 0 : source >> 16;
    k.source = generated == 1   ? SOURCE_NORMAL
               : generated == 2 ? SOURCE_POSITION
               : generated == 3 ? SOURCE_REFLECTION
                                : static_cast<GlSource>(source & 7);
    uint8_t have = generated ? 3 : layout_->setNumbers[source & 7];
    if (!generated) key->setNumbers[source & 7] = have;
    k.transformed = count != 0 && !key->preTransformed;
    if (k.transformed) have = static_cast<uint8_t>(count);
    k.projected = flags & TTFF_PROJECTED && have >= 3;
    k.numbers = k.projected ? have : use == READ_PLAIN && !ownPixel ? 2 : std::max<uint8_t>(ownPixel ? 2 : 3, have);
    if (use != READ_PLAIN && !ownPixel) k.numbers = 3, k.projected = 0;
}

GlKey GlDevice::MakeKey() const {
    GlKey key{};
    auto& r = s_.render;
    const Layout& l = *layout_;
    key.preTransformed = l.preTransformed;
    const auto* program = static_cast<const GlOwnProgram*>(s_.program.get());
    const auto* vertexShader = program ? nullptr : static_cast<const GlShader*>(s_.vertexShader.get());
    const auto* pixelShader = program ? nullptr : static_cast<const GlShader*>(s_.pixelShader.get());
    bool ownVertex = (program || vertexShader) && !l.preTransformed, ownPixel = program || pixelShader;
    if (program) key.program = 1;
    if (ownVertex) key.vertexShader = program ? program->vertexNumber : vertexShader->number;
    if (ownPixel) key.pixelShader = program ? program->pixelNumber : pixelShader->number;

    if (ownPixel) {
        uint32_t read = program ? program->coordinates : pixelShader->coordinates;
        for (int i = 0; i < GPU_STAGES; ++i)
            if (read >> i & 1) AddCoordinate(&key, i, READ_PLAIN, ownVertex, true);
    }
    for (int i = 0; i < GPU_STAGES && !ownPixel; ++i) {
        const auto& s = s_.stage[static_cast<size_t>(i)];
        if (s[TSS_COLOROP] <= TOP_DISABLE) break;
        GlStageKey& k = key.stage[i];
        k.colorOp = static_cast<uint8_t>(s[TSS_COLOROP]);
        k.alphaOp = s[TSS_ALPHAOP] <= TOP_DISABLE || k.colorOp == TOP_DOTPRODUCT3 ? uint8_t{0} : static_cast<uint8_t>(s[TSS_ALPHAOP]);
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
        if (!reads) continue;
        const GpuTextureRef& texture = s_.textures[static_cast<size_t>(i)];
        k.texture = !texture                                       ? READ_WHITE
                    : texture->info.kind == GpuTextureKind::Cube   ? READ_CUBE
                    : texture->info.kind == GpuTextureKind::Volume ? READ_VOLUME
                                                                   : READ_PLAIN;
        if (texture) AddCoordinate(&key, i, static_cast<GlTextureUse>(k.texture), ownVertex, false);
    }

    key.hasDiffuse = l.hasDiffuse && !ownVertex, key.hasSpecular = l.hasSpecular && !ownVertex;
    if (r[RS_LIGHTING] && !ownVertex && !l.preTransformed) {
        key.lighting = 1;
        uint8_t* counts[] = {&key.points, &key.spots, &key.directional};
        for (size_t i = 0; i < s_.lit.size() && i < 8; ++i) ++*counts[s_.lights.at(s_.lit[i]).type - LIGHT_POINT];
        static constexpr uint32_t sources[4] = {RS_DIFFUSEMATERIALSOURCE, RS_AMBIENTMATERIALSOURCE, RS_SPECULARMATERIALSOURCE,
                                                RS_EMISSIVEMATERIALSOURCE};
        for (int i = 0; i < 4; ++i) {
            uint32_t from = r[RS_COLORVERTEX] ? r[sources[i]] : uint32_t{MCS_MATERIAL};
            if ((from == MCS_COLOR1 && l.hasDiffuse) || (from == MCS_COLOR2 && l.hasSpecular)) key.sources[i] = static_cast<uint8_t>(from);
        }
        key.highlights = r[RS_SPECULARENABLE] != 0;
        key.localViewer = key.highlights && r[RS_LOCALVIEWER];
        key.normalize = r[RS_NORMALIZENORMALS] != 0;
    }
    if (r[RS_FOGENABLE]) {
        static constexpr uint8_t vertexFogs[4] = {VFOG_NONE, VFOG_EXP, VFOG_EXP2, VFOG_LINEAR};
        if (r[RS_FOGTABLEMODE]) key.tableFog = static_cast<uint8_t>(r[RS_FOGTABLEMODE] & 3);
        else if (l.preTransformed) key.vertexFog = VFOG_SPECULAR;
        else if (ownVertex) key.vertexFog = VFOG_SHADER;
        else key.vertexFog = vertexFogs[r[RS_FOGVERTEXMODE] & 3];
        key.rangeFog = key.vertexFog >= VFOG_LINEAR && key.vertexFog <= VFOG_EXP2 && r[RS_RANGEFOGENABLE];
    }
    if (r[RS_ALPHATESTENABLE] && r[RS_ALPHAFUNC] >= CMP_NEVER && r[RS_ALPHAFUNC] < CMP_ALWAYS)
        key.alphaTest = static_cast<uint8_t>(r[RS_ALPHAFUNC]);
    key.addSpecular = r[RS_SPECULARENABLE] && !ownPixel;
    return key;
}

// ---- Sending state ----

void GlDevice::ApplyDepth() {
    auto& r = s_.render;
    if (!s_.depth || !r[RS_ZENABLE] || (r[RS_ZFUNC] == CMP_ALWAYS && !r[RS_ZWRITEENABLE])) {
        glDisable(GL_DEPTH_TEST);
        return;
    }
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(Compare(r[RS_ZFUNC]));
    glDepthMask(r[RS_ZWRITEENABLE] != 0);
}

void GlDevice::ApplyBlend() {
    auto& r = s_.render;
    uint32_t mask = r[RS_COLORWRITEENABLE];
    glColorMask(mask & 1, mask >> 1 & 1, mask >> 2 & 1, mask >> 3 & 1);
    if (!r[RS_ALPHABLENDENABLE]) {
        glDisable(GL_BLEND);
        return;
    }
    glEnable(GL_BLEND);
    glBlendFunc(BlendFactor(r[RS_SRCBLEND]), BlendFactor(r[RS_DESTBLEND]));
    glBlendEquation(BlendOp(r[RS_BLENDOP]));
}

void GlDevice::ApplyStencil() {
    auto& r = s_.render;
    if (!s_.depth || !r[RS_STENCILENABLE]) {
        glDisable(GL_STENCIL_TEST);
        return;
    }
    glEnable(GL_STENCIL_TEST);
    glStencilFunc(Compare(r[RS_STENCILFUNC]), static_cast<GLint>(r[RS_STENCILREF]), r[RS_STENCILMASK]);
    glStencilOp(StencilOp(r[RS_STENCILFAIL]), StencilOp(r[RS_STENCILZFAIL]), StencilOp(r[RS_STENCILPASS]));
    glStencilMask(r[RS_STENCILWRITEMASK]);
}

void GlDevice::ApplyTextures(uint32_t stages) {
    for (uint32_t i = 0; i < GPU_STAGES; ++i) {
        uint32_t bit = 1u << i;
        if (!(stages & bit) || !((texturesDirty_ | samplersDirty_) & bit)) continue;
        const GlTexture* t = gl_Texture(s_.textures[i]);
        if (texturesDirty_ & bit) {
            glActiveTexture(GL_TEXTURE0 + i);
            if (t && t->target != GL_RENDERBUFFER) glBindTexture(t->target, t->name);
            else glBindTexture(GL_TEXTURE_2D, 0);
        }
        if (samplersDirty_ & bit) glBindSampler(i, SamplerOf(s_.sampler[i], t && t->info.levels > 1));
        texturesDirty_ &= ~bit, samplersDirty_ &= ~bit;
    }
}

// Everything but the vertices. False: nothing can be drawn.
bool GlDevice::Prepare() {
    if (dirty_ & D_KEY || !linked_) {
        GlLinked* next = gl_Link(MakeKey(), static_cast<GlOwnProgram*>(s_.program.get()));
        if (next != linked_) glUseProgram(next->name);
        linked_ = next;
        if (linked_->preTransformed != preTransformed_) dirty_ |= D_VIEWPORT, preTransformed_ = linked_->preTransformed;
    }
    if (!linked_->name) return false;
    if (dirty_ & D_TARGET) {
        bool matches = s_.depth && s_.target.texture->info.samples == s_.depth.texture->info.samples;
        glBindFramebuffer(GL_FRAMEBUFFER, gl_Framebuffer(s_.target, matches ? s_.depth : GpuSurface{}));
    }
    if (dirty_ & D_VIEWPORT) {
        const GpuViewport& v = s_.viewport;
        glViewport(v.x, v.y, v.width, v.height);
        if (preTransformed_) {   // their depth is final
            glDepthRange(0, 1);
            glEnable(GL_DEPTH_CLAMP);
        } else {
            glDepthRange(v.minZ, v.maxZ);
            glDisable(GL_DEPTH_CLAMP);
        }
    }
    if (dirty_ & D_DEPTH) ApplyDepth();
    if (dirty_ & D_BLEND) ApplyBlend();
    if (dirty_ & D_STENCIL) ApplyStencil();
    if (dirty_ & D_CULL) {   // rows run downwards in our buffers, so what the screen shows clockwise runs the other way
        uint32_t mode = s_.render[RS_CULLMODE];
        if (mode == CULL_CW || mode == CULL_CCW) {
            glEnable(GL_CULL_FACE);
            glCullFace(mode == CULL_CW ? GL_FRONT : GL_BACK);
        } else {
            glDisable(GL_CULL_FACE);
        }
    }
    dirty_ &= D_LAYOUT;
    ApplyTextures(linked_->samplers);
    for (GlLinked::Uniform& u : linked_->uniforms)
        if (u.sent < changed_[u.what]) Send(u.what, u.location), u.sent = changed_[u.what];
    if (s_.program) gl_SendOwn(*linked_, static_cast<GlOwnProgram&>(*s_.program));
    return true;
}

void GlDevice::Send(GlUniform what, GLint location) {
    auto number = [&](uint32_t state) { return std::bit_cast<float>(s_.render[state]); };
    float width = static_cast<float>(std::max(1, s_.viewport.width)), height = static_cast<float>(std::max(1, s_.viewport.height));
    float v[4] = {2 * toCentre / width, 2 * toCentre / height, 0, 0};
    switch (what) {
    case U_CLIP: {
        if (linked_->preTransformed) {
            float rows[4] = {2 / width, 2 / height, (toCentre - static_cast<float>(s_.viewport.x)) * 2 / width - 1,
                             (toCentre - static_cast<float>(s_.viewport.y)) * 2 / height - 1};
            glUniform4fv(location, 1, rows);
            break;
        }
        Mat4 m = math_MulFloatMatrix4(math_MulFloatMatrix4(s_.world, s_.view), s_.projection);
        for (auto& row : m.m) {
            row[0] += v[0] * row[3];
            row[1] = v[1] * row[3] - row[1];
            row[2] = 2 * row[2] - row[3];
        }
        glUniform4fv(location, 4, m.Data());
        break;
    }
    case U_FIX: glUniform4fv(location, 1, v); break;
    case U_EYE: glUniform4fv(location, 4, math_MulFloatMatrix4(s_.world, s_.view).Data()); break;
    case U_NORMAL: {   // the inverse transposed, so that normals stay upright under uneven scales
        Mat4 m = math_MulFloatMatrix4(s_.world, s_.view);
        Vec3 a{m.m[0][0], m.m[0][1], m.m[0][2]}, b{m.m[1][0], m.m[1][1], m.m[1][2]}, c{m.m[2][0], m.m[2][1], m.m[2][2]};
        float volume = math_Dot(a, math_Cross(b, c)), scale = volume != 0 ? 1 / volume : 0;
        Vec3 rows[3] = {math_Cross(b, c) * scale, math_Cross(c, a) * scale, math_Cross(a, b) * scale};
        float out[3][4] = {};
        for (int i = 0; i < 3; ++i) out[i][0] = rows[i].x, out[i][1] = rows[i].y, out[i][2] = rows[i].z;
        glUniform4fv(location, 3, out[0]);
        break;
    }
    case U_MATERIAL: {
        const GpuMaterial& m = s_.material;
        float rows[5][4];
        const GpuColor* colors[4] = {&m.diffuse, &m.ambient, &m.specular, &m.emissive};
        for (int i = 0; i < 4; ++i) rows[i][0] = colors[i]->r, rows[i][1] = colors[i]->g, rows[i][2] = colors[i]->b, rows[i][3] = colors[i]->a;
        Floats(rows[4], s_.render[RS_AMBIENT]);
        rows[4][3] = m.power;
        glUniform4fv(location, 5, rows[0]);
        break;
    }
    case U_LIGHTS: SendLights(location); break;
    case U_FOG: {
        float start = number(RS_FOGSTART), end = number(RS_FOGEND), density = number(RS_FOGDENSITY);
        float range = end - start;
        v[0] = range != 0 ? -1 / range : -1e9f;   // (end - d) / range
        v[1] = range != 0 ? end / range : end * 1e9f;
        v[2] = density * 1.44269504f;
        v[3] = density * 1.20112241f;
        glUniform4fv(location, 1, v);
        break;
    }
    case U_FOGCOLOR:
        Floats(v, s_.render[RS_FOGCOLOR]);
        glUniform4fv(location, 1, v);
        break;
    case U_FACTOR:
        Floats(v, s_.render[RS_TEXTUREFACTOR]);
        glUniform4fv(location, 1, v);
        break;
    case U_ALPHAREF: glUniform1f(location, static_cast<float>(s_.render[RS_ALPHAREF] & 255)); break;
    case U_VERTEXC: glUniform4fv(location, GPU_VERTEX_CONSTANTS, s_.vertexConstants[0].data()); break;
    case U_PIXELC: glUniform4fv(location, GPU_PIXEL_CONSTANTS, s_.pixelConstants[0].data()); break;
    default: glUniform4fv(location, 4, s_.textureMatrix[static_cast<size_t>(what - U_TEXTURE0)].Data()); break;
    }
}

void GlDevice::SendLights(GLint location) {
    float rows[8 * 6][4] = {};
    int at = 0;
    auto put = [&](int row, float x, float y, float z, float w) {
        float* to = rows[at * 6 + row];
        to[0] = x, to[1] = y, to[2] = z, to[3] = w;
    };
    for (GpuLightType type : {LIGHT_DIRECTIONAL, LIGHT_POINT, LIGHT_SPOT})
        for (size_t i = 0; i < s_.lit.size() && i < 8; ++i) {
            const GpuLight& l = s_.lights.at(s_.lit[i]);
            if (l.type != type) continue;
            Vec3 way = math_Normalize(math_RotateFloat(s_.view, l.direction)), place = math_TransformFloat(s_.view, l.position);
            put(0, l.ambient.r, l.ambient.g, l.ambient.b, std::cos(l.theta / 2));
            put(1, l.diffuse.r, l.diffuse.g, l.diffuse.b, std::cos(l.phi / 2));
            put(2, l.specular.r, l.specular.g, l.specular.b, 0);
            if (type == LIGHT_DIRECTIONAL) put(3, -way.x, -way.y, -way.z, 0);
            else put(3, place.x, place.y, place.z, 0);
            put(4, l.attenuation0, l.attenuation1, l.attenuation2, l.range);
            put(5, way.x, way.y, way.z, l.falloff);
            ++at;
        }
    if (at > 0) glUniform4fv(location, at * 6, rows[0]);
}

// ---- Drawing ----

void GlDevice::Attach(GLuint vertices, int offset, int stride) {
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    for (const Layout::Attribute& a : layout_->attributes) {
        const void* at = reinterpret_cast<const void*>(static_cast<intptr_t>(offset + a.offset));
        glVertexAttribPointer(a.index, a.numbers, a.type, a.scaled, stride, at);
    }
    for (uint32_t differ = enabled_ ^ layout_->enabled, i = 0; differ; differ >>= 1, ++i) {
        if (!(differ & 1)) continue;
        if (layout_->enabled >> i & 1) glEnableVertexAttribArray(i);
        else glDisableVertexAttribArray(i);
    }
    enabled_ = layout_->enabled;
}

int GlDevice::DrawPrimitive(uint32_t type, int start, int count) {
    int vertices = gpu_VertexCount(type, count);
    if (vertices == 0) return GPU_OK;
    if (!s_.stream || start < 0 || s_.streamOffset + int64_t{start + vertices} * s_.stride > s_.stream->Size()) return GPU_BAD_CALL;
    if (!Prepare()) return GPU_FAILED;
    if (dirty_ & D_LAYOUT) Attach(gl_Buffer(s_.stream)->name, s_.streamOffset, s_.stride), dirty_ &= ~D_LAYOUT;
    glDrawArrays(Primitive(type), start, vertices);
    return GPU_OK;
}

int GlDevice::DrawIndexedPrimitive(uint32_t type, int base, int minIndex, int vertices, int start, int count) {
    int indices = gpu_VertexCount(type, count);
    if (indices == 0) return GPU_OK;
    if (!s_.stream || !s_.indices || start < 0 || (int64_t{start} + indices) * 2 > s_.indices->Size()) return GPU_BAD_CALL;
    if (!Prepare()) return GPU_FAILED;
    if (dirty_ & D_LAYOUT) Attach(gl_Buffer(s_.stream)->name, s_.streamOffset, s_.stride), dirty_ &= ~D_LAYOUT;
    if (indicesDirty_) glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, gl_Buffer(s_.indices)->name), indicesDirty_ = false;
    glDrawRangeElementsBaseVertex(Primitive(type), static_cast<GLuint>(minIndex), static_cast<GLuint>(minIndex + vertices - 1), indices,
                                  GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(static_cast<intptr_t>(start) * 2), base);
    return GPU_OK;
}

int GlDevice::DrawPrimitiveUP(uint32_t type, int count, const void* data, int stride) {
    int vertices = gpu_VertexCount(type, count);
    if (vertices == 0) return GPU_OK;
    if (!data || stride <= 0) return GPU_BAD_CALL;
    if (!Prepare()) return GPU_FAILED;
    int offset = vertexStream_.Append(data, vertices * stride, 4);
    Attach(vertexStream_.name, offset, stride);
    s_.stream = nullptr;
    dirty_ |= D_LAYOUT;
    glDrawArrays(Primitive(type), 0, vertices);
    return GPU_OK;
}

int GlDevice::DrawIndexedPrimitiveUP(uint32_t type, int minIndex, int vertexCount, int count, const uint16_t* indices, const void* data,
                                     int stride) {
    int n = gpu_VertexCount(type, count);
    if (n == 0 || vertexCount <= 0) return GPU_OK;
    if (!data || !indices || stride <= 0 || minIndex < 0) return GPU_BAD_CALL;
    if (!Prepare()) return GPU_FAILED;
    int offset = vertexStream_.Append(data, (minIndex + vertexCount) * stride, 4), first = indexStream_.Append(indices, n * 2, 2);
    Attach(vertexStream_.name, offset, stride);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexStream_.name);
    s_.stream = s_.indices = nullptr;
    dirty_ |= D_LAYOUT;
    indicesDirty_ = true;
    glDrawRangeElements(Primitive(type), static_cast<GLuint>(minIndex), static_cast<GLuint>(minIndex + vertexCount - 1), n, GL_UNSIGNED_SHORT,
                        reinterpret_cast<const void*>(static_cast<intptr_t>(first)));
    return GPU_OK;
}

// Write masks do not protect from a clear; the rectangle and the viewport do.
int GlDevice::Clear(const GpuRect* rect, uint32_t flags, uint32_t color, float z, uint32_t stencil) {
    GpuRect area{s_.viewport.x, s_.viewport.y, s_.viewport.x + s_.viewport.width, s_.viewport.y + s_.viewport.height};
    if (rect)
        area = {std::max(area.left, rect->left), std::max(area.top, rect->top), std::min(area.right, rect->right),
                std::min(area.bottom, rect->bottom)};
    if (area.left >= area.right || area.top >= area.bottom) return GPU_OK;
    bool matches = s_.depth && s_.target.texture->info.samples == s_.depth.texture->info.samples;
    glBindFramebuffer(GL_FRAMEBUFFER, gl_Framebuffer(s_.target, matches ? s_.depth : GpuSurface{}));
    dirty_ &= ~uint32_t{D_TARGET};

    GLbitfield what = 0;
    if (flags & CLEAR_TARGET) {
        float c[4];
        Floats(c, color);
        glClearColor(c[0], c[1], c[2], c[3]);
        glColorMask(1, 1, 1, 1);
        what |= GL_COLOR_BUFFER_BIT;
        dirty_ |= D_BLEND;
    }
    if (flags & CLEAR_ZBUFFER && matches) {
        glClearDepth(z);
        glDepthMask(1);
        what |= GL_DEPTH_BUFFER_BIT;
        dirty_ |= D_DEPTH;
    }
    if (flags & CLEAR_STENCIL && matches && s_.depth.Format() == FMT_D24S8) {
        glClearStencil(static_cast<GLint>(stencil));
        glStencilMask(0xff);
        what |= GL_STENCIL_BUFFER_BIT;
        dirty_ |= D_STENCIL;
    }
    bool whole = area.left <= 0 && area.top <= 0 && area.right >= s_.target.Width() && area.bottom >= s_.target.Height();
    if (!whole) {
        glEnable(GL_SCISSOR_TEST);
        glScissor(area.left, area.top, area.right - area.left, area.bottom - area.top);
    }
    glClear(what);
    if (!whole) glDisable(GL_SCISSOR_TEST);
    return GPU_OK;
}

}   // namespace

// Draws the pixel (1, 1) by its centre and those to its right and below it.
static bool EdgesFallRight() {
    GlDevice device({.width = 4, .height = 4});
    struct {
        float x, y, z = 0, w = 1;
    } corners[4] = {{1, 1}, {2, 1}, {1, 2}, {2, 2}};
    device.SetFVF(FVF_XYZRHW);
    device.SetRenderState(RS_CULLMODE, CULL_NONE);
    device.DrawPrimitiveUP(PT_TRIANGLESTRIP, 2, corners, sizeof corners[0]);
    GpuPixels seen;
    if (device.ReadSurface(device.GetBackBuffer(), &seen) != GPU_OK) return true;
    for (size_t i = 0; i < 16; ++i)
        if ((seen.bytes[i * 4] != 0) != (i == 5)) return false;
    return true;
}

int gl_CreateDevice(const GpuPresentation& presentation, std::shared_ptr<GpuDevice>* out) {
    static const bool right = EdgesFallRight();
    if (!right) toCentre = 0.498f;   // with the eight bits of fraction that drivers keep: 127 / 256
    auto device = std::make_shared<GlDevice>(presentation);
    int result = device->Made();
    if (result == GPU_OK) *out = device;
    return result;
}
