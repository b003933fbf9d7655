// The device over OpenGL. State calls only note what was asked for; a draw sends what differs from the last one.
// Its parts: gldevice.cpp targets, clears and draws; glkey.cpp the choice of shaders; glsend.cpp the sending.
#pragma once
#include "platform/gpu/gl/resources/glbuffers.h"
#include "platform/gpu/gl/resources/gllayout.h"
#include "platform/gpu/gl/resources/gltextures.h"
#include "platform/gpu/gl/shaders/glprograms.h"
#include "platform/gpu/gl/window/glcontext.h"
#include "platform/gpu/gl/window/glpresent.h"
#include <algorithm>
#include <cstring>
#include <unordered_map>

// Groups of state that the next draw must look at again. D_ALL is the sum of the eight bits, so a
// new bit has to be added there too. Uniforms, textures and samplers are tracked apart from these.
enum Dirty : uint32_t {
    D_TARGET = 1,
    D_VIEWPORT = 2,
    D_DEPTH = 4,
    D_BLEND = 8,
    D_CULL = 16,
    D_STENCIL = 32,
    D_KEY = 64,
    D_LAYOUT = 128,
    D_ALL = 255,
};

// Setters compare, store and mark. Bits in dirty_, texturesDirty_ and samplersDirty_ cover the
// state of the context and the choice of shaders. changed_ holds a stamp per uniform instead,
// since uniforms belong to a program, and a program used long ago may be further behind than
// another. A context must be current before a device is made, as the constructor calls OpenGL at
// once.
class GlDevice : public GpuDevice {
public:
    explicit GlDevice(const GpuPresentation& presentation) {
        for (uint64_t& v : changed_) v = gl_Tick();
        // This one vertex array object is bound for the device's draws. It holds the attribute
        // pointers, the enabled arrays and the index buffer's binding, which is what D_LAYOUT,
        // enabled_ and indicesDirty_ keep track of.
        glGenVertexArrays(1, &arrays_);
        glBindVertexArray(arrays_);
        // Rows are packed without gaps. At OpenGL's default alignment of 4, a row of 15 bytes
        // would be taken as 16.
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        // An attribute whose array is off reads this constant. From A_COORD0 on it is 0, 0, 0, 1,
        // so dividing by the last number changes nothing. Diffuse is set after the loop, which
        // would otherwise leave it 0, and makes vertices without a colour white.
        for (GLuint i = 1; i < A_COUNT; ++i) glVertexAttrib4f(i, 0, 0, 0, i >= A_COORD0 ? 1.0f : 0.0f);
        glVertexAttrib4f(A_DIFFUSE, 1, 1, 1, 1);
        presenter_.Configure(presentation);
        made_ = MakeBackBuffer(presentation);
    }
    ~GlDevice() override {
        // The name belongs to a context, and without a current one OpenGL calls are not valid.
        if (gl_IsCurrent()) glDeleteVertexArrays(1, &arrays_);
    }
    int Made() const { return made_; }

    // Only a reset that failed, say for its size, leaves the device without a back buffer.
    int TestCooperativeLevel() override { return made_ == GPU_OK ? GPU_OK : GPU_NOT_RESET; }
    // The old back buffer is dropped before the new one is made, so a failed reset has Present
    // answer GPU_LOST until one succeeds. After a success the target, depth and viewport are those
    // of the new back buffer; transforms, textures and the other states stay.
    int Reset(const GpuPresentation& presentation) override {
        made_ = MakeBackBuffer(presentation);
        if (made_ == GPU_OK) presenter_.Configure(presentation);
        return made_;
    }
    int64_t GetAvailableTextureMem() override { return 512ll << 20; }

    int CreateTexture(const GpuTextureInfo& info, GpuTextureRef* out) override { return gl_CreateTexture(info, out); }
    int CreateVertexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        *out = bytes > 0 ? std::make_shared<GlBuffer>(bytes, usage) : nullptr;
        return *out ? GPU_OK : GPU_BAD_CALL;
    }
    int CreateIndexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        return CreateVertexBuffer(bytes, usage, out);
    }
    int CreateVertexDeclaration(std::vector<GpuElement> elements, GpuVertexDeclarationRef* out) override {
        *out = std::make_shared<GlDeclaration>(std::move(elements));
        return GPU_OK;
    }
    int CreateFence(GpuFenceRef* out) override {
        *out = std::make_shared<GlFence>();
        return GPU_OK;
    }
    int CreateSightTest(GpuSightTestRef* out) override {
        *out = std::make_shared<GlSightTest>();
        return GPU_OK;
    }

    int WriteSurface(const GpuSurface& surface, const GpuPixels& pixels) override {
        return gl_WriteSurface(surface, pixels);
    }
    int ReadSurface(const GpuSurface& surface, GpuPixels* out) override {
        // Reading may leave another framebuffer bound, so the next draw binds its target anew.
        dirty_ |= D_TARGET;
        return gl_ReadSurface(surface, out);
    }
    int FilterLevels(const GpuTextureRef& texture, const GpuPixels* first) override {
        return gl_FilterLevels(texture, first);
    }
    int StretchRect(const GpuSurface& from, const GpuRect* fromRect, const GpuSurface& to, const GpuRect* toRect,
                    uint32_t filter) override {
        dirty_ |= D_TARGET;
        return gl_CopySurface(from, fromRect, to, toRect, filter);
    }

    int BeginScene() override { return GPU_OK; }
    int EndScene() override { return GPU_OK; }
    // A software renderer draws on its own threads, while the next part of the frame is put together. Graphics cards
    // take their work as it comes.
    void StartDrawing() override {
        if (gl_Facts().software) glFlush();
    }
    int Present(const GpuRect* rect, Window* window) override {
        if (made_ != GPU_OK) return GPU_LOST;
        // Presenting may change OpenGL's state behind these records, so the device forgets what it
        // had sent, the program in use included.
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
        if (surface.texture != s_.target.texture) gl_FinishTarget();
        s_.target = surface;
        dirty_ |= D_TARGET;
        // The viewport follows the new target's size, so a caller who wants a smaller one must set
        // it afterwards.
        return SetViewport({0, 0, surface.Width(), surface.Height()});
    }
    GpuSurface GetDepthStencilSurface() override { return s_.depth; }
    // An empty surface is allowed and takes the depth buffer away. One whose samples differ from
    // the target's is kept as well, and UsableDepth leaves it out until they match, so target and
    // depth may be set in either order.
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

    // A null rectangle is stored as an empty one, which Scissor takes as no limit. No bit is set,
    // since Scissor applies it anew at each draw.
    void SetScissorRect(const GpuRect* rect) override { s_.scissor = rect ? *rect : GpuRect{}; }

    void SetRenderState(uint32_t state, uint32_t value) override;
    void SetTextureStageState(int stage, uint32_t state, uint32_t value) override {
        if (stage < 0 || stage >= GPU_STAGES || state >= TSS_COUNT) return;
        uint32_t& now = s_.stage[static_cast<size_t>(stage)][state];
        if (now == value) return;
        now = value;
        dirty_ |= D_KEY;
        Change(U_BUMP);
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
        // The shader depends on the kind of texture and on whether there is one. A swap between
        // two plain textures with one level each sets just the bit in texturesDirty_.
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
        // The matrices other than the texture ones go into U_CLIP together. Projection stops
        // there, as positions and normals seen from the eye do not depend on it. Lights depend on
        // the view but not on the world matrix.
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
        if (std::find(s_.lit.begin(), s_.lit.end(), index) != s_.lit.end()) Change(U_LIGHTS);
    }
    void LightEnable(int index, bool on) override {
        bool was = std::find(s_.lit.begin(), s_.lit.end(), index) != s_.lit.end();
        if (index < 0 || was == on) return;
        // try_emplace keeps a light that was set before. One turned on without SetLight gets a
        // white light pointing along z.
        s_.lights.try_emplace(index, GpuLight{.diffuse = {1, 1, 1, 0}, .direction = {0, 0, 1}});
        s_.Enable(index, on);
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
    void SetVertexShader(const GpuShaderRef& shader) override {
        SetShader(&s_.vertexShader, shader, GpuShaderKind::Vertex);
    }
    void SetPixelShader(const GpuShaderRef& shader) override {
        SetShader(&s_.pixelShader, shader, GpuShaderKind::Pixel);
    }
    void SetVertexShaderConstantF(int first, const float* values, int count) override {
        SetConstants(s_.vertexConstants, first, values, count, U_VERTEXC);
    }
    void SetPixelShaderConstantF(int first, const float* values, int count) override {
        SetConstants(s_.pixelConstants, first, values, count, U_PIXELC);
    }
    int CreateProgram(std::string_view vertexText, std::string_view pixelText, GpuProgramRef* out,
                      std::string* errors) override {
        return gl_CreateProgram(vertexText, pixelText, out, errors);
    }
    void SetProgram(const GpuProgramRef& program) override {
        // While a program is set MakeKey passes over the two separate shaders, but they stay
        // stored and count again once it is null.
        if (s_.program == program) return;
        s_.program = program;
        dirty_ |= D_KEY;
    }

    void SetFVF(uint32_t format) override {
        if (s_.fvf == format && !s_.declaration) return;
        s_.fvf = format;
        s_.declaration = nullptr;
        auto at = layouts_.find(format);
        // Layouts are worked out once per format. layout_ points into the map, which holds because
        // unordered_map does not move its elements when it grows.
        if (at == layouts_.end()) at = layouts_.emplace(format, gl_LayoutOf(format)).first;
        SetLayout(&at->second);
    }
    void SetVertexDeclaration(const GpuVertexDeclarationRef& declaration) override {
        if (s_.declaration == declaration) return;
        s_.fvf = 0;
        s_.declaration = declaration;
        // The layout lives inside the declaration, and s_.declaration keeps that alive while
        // layout_ points at it. Null falls back to nothing_, not to the earlier format.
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
        // The base is built first, so gl_LayoutOf already finds the elements in it.
        explicit GlDeclaration(std::vector<GpuElement> e)
            : GpuVertexDeclaration(std::move(e)), layout(gl_LayoutOf(*this)) {}
        GlLayout layout;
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
        int Poll(int milliseconds) override {
            if (!sync) return GPU_OK;
            auto nanoseconds = static_cast<GLuint64>(milliseconds) * 1'000'000;
            // The flush bit sends off waiting commands; without it the sync might not reach the
            // graphics card, and a loop of polls might not end. 2 ms become 2,000,000 ns, and 0
            // just looks.
            GLenum now = glClientWaitSync(sync, GL_SYNC_FLUSH_COMMANDS_BIT, nanoseconds);
            // A failed wait also counts as done, so a caller does not wait for ever.
            return now == GL_TIMEOUT_EXPIRED ? GPU_NOT_YET : GPU_OK;
        }
        GLsync sync = nullptr;
    };
    struct GlSightTest : GpuSightTest {
        GlSightTest() { glGenQueries(1, &name); }
        ~GlSightTest() override {
            if (gl_IsCurrent()) glDeleteQueries(1, &name);
        }
        // OpenGL allows one such query at a time, so tests must not be nested.
        void Begin() override { glBeginQuery(GL_ANY_SAMPLES_PASSED, name); }
        void End() override { glEndQuery(GL_ANY_SAMPLES_PASSED); }
        int Poll(bool* seen) override {
            GLuint value = 0;
            glGetQueryObjectuiv(name, GL_QUERY_RESULT_AVAILABLE, &value);
            // Asking for the result before it is there would block, so the answer is GPU_NOT_YET
            // and *seen stays untouched.
            if (!value) return GPU_NOT_YET;
            glGetQueryObjectuiv(name, GL_QUERY_RESULT, &value);
            *seen = value != 0;
            return GPU_OK;
        }
        GLuint name = 0;
    };

    void Change(GlUniform what) { changed_[what] = gl_Tick(); }
    void SetLayout(const GlLayout* layout) {
        layout_ = layout;
        // D_KEY is set as well because MakeKey looks at the layout's colours, its coordinate sets
        // and whether it is pre-transformed.
        dirty_ |= D_LAYOUT | D_KEY;
    }
    void SetShader(GpuShaderRef* now, const GpuShaderRef& shader, GpuShaderKind kind) {
        // A shader of the wrong kind is ignored and the old one stays; null is let through and
        // removes it.
        if (*now == shader || (shader && shader->kind != kind)) return;
        *now = shader;
        dirty_ |= D_KEY;
    }
    template <class Registers>
    void SetConstants(Registers& to, int first, const float* values, int count, GlUniform uniform) {
        // first and count are in whole registers. A range that passes the end is dropped whole,
        // not cut short.
        if (first < 0 || count <= 0 || first + count > static_cast<int>(to.size())) return;
        size_t bytes = static_cast<size_t>(count) * sizeof to[0];
        // Compares bits, not numbers: a NaN with the same bits counts as unchanged and is not sent
        // again, while 0 and -0 differ.
        if (std::memcmp(&to[static_cast<size_t>(first)], values, bytes) == 0) return;
        std::memcpy(&to[static_cast<size_t>(first)], values, bytes);
        Change(uniform);
    }

    int MakeBackBuffer(const GpuPresentation& presentation);
    GpuSurface UsableDepth() const;
    GlKey MakeKey() const;
    void AddCoordinate(GlKey* key, int stage, GlTextureUse use, bool ownVertex, bool ownPixel) const;
    void Attach(GLuint vertices, int offset, int stride);
    bool Prepare(uint32_t primitiveType);
    void ApplyDepth();
    void ApplyBlend();
    void ApplyStencil();
    void ApplyTextures(uint32_t stages);
    void Send(GlUniform what, GLint location);
    void SendLights(GLint location);

    GpuStates s_;
    GpuTextureRef back_, backDepth_;
    Presenter presenter_;
    int made_ = GPU_OK;   // how it went with the back buffer
    GLuint arrays_ = 0;

    uint32_t dirty_ = D_ALL;
    uint32_t texturesDirty_ = 0xff, samplersDirty_ = 0xff;   // by stage
    uint64_t changed_[U_COUNT];                              // when each uniform's sources changed last
    GlLinked* linked_ = nullptr;
    bool preTransformed_ = false;   // what depth range and clipping are set for
    bool lines_ = false;            // what gpu_Clip and gpu_Fix are sent for

    const GlLayout nothing_;
    // Pointing at the empty layout instead of null lets Attach and MakeKey read layout_ without a
    // check.
    const GlLayout* layout_ = &nothing_;
    std::unordered_map<uint32_t, GlLayout> layouts_;   // by vertex format code
    uint32_t enabled_ = 0;                             // attribute arrays
    bool indicesDirty_ = true;
    GlStream vertexStream_{1 << 20}, indexStream_{1 << 18};
};

extern float gl_ToCentre;   // see gldevice.cpp
