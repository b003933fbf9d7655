/*
 * Feigns graphics adapters and a device in memory, so that a test can script answers and look
 * afterwards at calls, states and draws. The recorder's constructor installs an opener that makes
 * a RecordingGpu, whose CreateDevice makes a RecordingDevice. Both work on the one GpuRecorder by
 * reference, so it has to outlive them and their buffers and fences. Operations that go through
 * GpuRecorder::Note are listed there and get GPU_OK or the result a test has set for their name.
 * Draws copy the vertices and indices they use, but draws, clears and stretches leave the pixels
 * of their targets as they were.
 */
#include "support/gpu/gpu_recorder.h"
#include <algorithm>
#include <cstring>

namespace {

// Counts what a reset would lose, while it lives.
struct Volatile {
    // A null counter makes an object that counts nothing; back buffers and textures without usage
    // flags are made so.
    explicit Volatile(std::shared_ptr<int> c) : count(std::move(c)) {
        if (count) ++*count;
    }
    ~Volatile() {
        if (count) --*count;
    }
    // A copy would lower the count twice after raising it once.
    Volatile(const Volatile&) = delete;
    // Shared with the recorder, so a resource that is released late still has a count to lower.
    std::shared_ptr<int> count;
};

// Pixels by face and level. Only cubes fill all six faces; other kinds keep faces 1 to 5 empty, so
// At finds nothing there.
struct RecordedTexture : GpuTexture {
    RecordedTexture(const GpuTextureInfo& i, std::shared_ptr<int> count) : GpuTexture(i), lost(std::move(count)) {
        for (auto& face : faces) {
            if (i.kind != GpuTextureKind::Cube && !faces[0].empty()) break;
            // Each side halves from level to level and stops at 1: with four levels, 8 by 2 gives
            // 8x2, 4x1, 2x1 and 1x1.
            for (int l = 0; l < i.levels; ++l)
                face.push_back(gpu_NewPixels(i.format, std::max(1, i.width >> l), std::max(1, i.height >> l),
                                             std::max(1, i.depth >> l)));
        }
    }
    // The pointer stays good while the texture lives, as no level is added after the constructor.
    // A face outside 0 to 5 or a level the texture lacks gives null, which the callers turn into
    // GPU_BAD_CALL.
    GpuPixels* At(const GpuSurface& s) {
        if (s.face < 0 || s.face > 5 || s.level < 0) return nullptr;
        auto& levels = faces[static_cast<size_t>(s.face)];
        return static_cast<size_t>(s.level) < levels.size() ? &levels[static_cast<size_t>(s.level)] : nullptr;
    }
    std::array<std::vector<GpuPixels>, 6> faces;
    Volatile lost;
};

// The cast is unchecked: the surface's texture must have been made by a RecordingDevice. An empty
// surface gives null.
GpuPixels* PixelsOf(const GpuSurface& s) { return s ? static_cast<RecordedTexture*>(s.texture.get())->At(s) : nullptr; }

// Memory that can be locked once at a time. It counts as volatile whatever its usage, unlike
// textures, which count only with usage flags.
struct RecordedBuffer : GpuBuffer {
    RecordedBuffer(GpuRecorder& r, int size)
        : recorder(r), memory(static_cast<size_t>(size)), lost(r.volatileResources) {}
    int Size() const override { return static_cast<int>(memory.size()); }
    // The call is recorded before it is judged, with the numbers as given, so refused locks are in
    // the list too. A bad range or a second lock gives GPU_BAD_CALL even where a test has set
    // another result.
    int Lock(int offset, int bytes, uint32_t flags, void** data) override {
        *data = nullptr;
        int result = recorder.Note("Lock", {offset, bytes, flags});
        // Zero bytes means up to the end: offset 40 in a buffer of 100 locks 60.
        if (bytes == 0) bytes = Size() - offset;
        // The range is compared by subtraction, since offset + bytes could overflow.
        if (locked || offset < 0 || bytes < 0 || bytes > Size() - offset) return GPU_BAD_CALL;
        if (result != GPU_OK) return result;
        // The whole buffer is overwritten, not just the locked range, so code that still counts on
        // old contents shows it in its recorded draws.
        if (flags & LOCK_DISCARD) std::fill(memory.begin(), memory.end(), uint8_t{0xcd});   // nobody relies on the old
        locked = true;
        *data = memory.data() + offset;
        return GPU_OK;
    }
    // Without a lock nothing is recorded. Otherwise the lock ends before the result is known, so a
    // set failure does not leave the buffer locked.
    int Unlock() override {
        if (!locked) return GPU_BAD_CALL;
        locked = false;
        return recorder.Note("Unlock", {});
    }
    GpuRecorder& recorder;
    Bytes memory;
    bool locked = false;
    Volatile lost;
};

struct RecordedFence : GpuFence {
    explicit RecordedFence(GpuRecorder& r) : recorder(r) {}
    int Issue() override { return recorder.Note("Issue", {}); }
    // Gives GPU_OK at once unless a test sets a result for "Poll", such as GPU_NOT_YET for a fence
    // that stays pending.
    int Poll(int) override { return recorder.Note("Poll", {}); }
    GpuRecorder& recorder;
};

// Keeps the current states in the recorder, where a test and its validate function can read them
// during the run. Setters that return nothing store a valid value whatever result is set for their
// name; those for target, depth and viewport store it only on GPU_OK.
class RecordingDevice : public GpuDevice {
public:
    // Needs the recorder's presentation to be set already, because MakeBuffers takes sizes and
    // formats from it.
    explicit RecordingDevice(GpuRecorder& recorder) : r(recorder), s(recorder.states) {
        r.hasDevice = true;
        MakeBuffers();
    }
    ~RecordingDevice() override {
        // Lets go of bound resources, which would otherwise stay alive in the recorder's states
        // after the device.
        s = GpuStates();
        r.hasDevice = false;
    }

    int TestCooperativeLevel() override { return r.health; }
    // The device's own references go first, so that leftAtReset counts what others still hold. A
    // volatile texture that is still set in a stage does count, since the stages are not cleared
    // here. Leftovers do not make the reset fail; only a set result does.
    int Reset(const GpuPresentation& presentation) override {
        s.target = s.depth = {};
        s.stream = s.indices = nullptr;
        back_ = nullptr;
        r.leftAtReset = *r.volatileResources;
        int result = r.Note("Reset", {presentation.width, presentation.height, presentation.windowed});
        if (result == GPU_OK) r.presentation = presentation, r.health = GPU_OK;
        // Done after a failure too, then with the old presentation, so that there is a target
        // again in either case.
        MakeBuffers();
        return result;
    }
    int64_t GetAvailableTextureMem() override { return r.textureMemory; }

    // A set failure comes before the check of the sizes, and out is null after either.
    int CreateTexture(const GpuTextureInfo& info, GpuTextureRef* out) override {
        *out = nullptr;
        int result = r.Note("CreateTexture", {info.width, info.height, info.levels, info.format, info.usage});
        if (result != GPU_OK) return result;
        if (info.width <= 0 || info.height <= 0 || info.depth <= 0 || info.levels < 0) return GPU_BAD_CALL;
        GpuTextureInfo real = info;
        int full = gpu_FullLevelCount(info.width, info.height, info.depth);
        // Zero asks for the full chain and larger numbers are cut to it: where that is 9 levels, 0
        // and 20 give 9, and 3 stays 3.
        real.levels = info.levels == 0 ? full : std::min(info.levels, full);
        *out = std::make_shared<RecordedTexture>(real, info.usage ? r.volatileResources : nullptr);
        return GPU_OK;
    }
    int CreateVertexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        return CreateBuffer("CreateVertexBuffer", bytes, usage, out);
    }
    int CreateIndexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) override {
        return CreateBuffer("CreateIndexBuffer", bytes, usage, out);
    }
    int CreateVertexDeclaration(std::vector<GpuElement> elements, GpuVertexDeclarationRef* out) override {
        int result = r.Note("CreateVertexDeclaration", {static_cast<int64_t>(elements.size())});
        *out = result == GPU_OK ? std::make_shared<GpuVertexDeclaration>(std::move(elements)) : nullptr;
        return result;
    }
    int CreateFence(GpuFenceRef* out) override {
        int result = r.Note("CreateFence", {});
        *out = result == GPU_OK ? std::make_shared<RecordedFence>(r) : nullptr;
        return result;
    }

    // Takes whole levels: width, height and depth must equal those of the level. The pixels are
    // converted to the texture's format, so ReadSurface gives them back in that format and not in
    // the one written.
    int WriteSurface(const GpuSurface& surface, const GpuPixels& pixels) override {
        int result = r.Note("WriteSurface", {surface.face, surface.level, pixels.width, pixels.height, pixels.format});
        GpuPixels* at = PixelsOf(surface);
        if (result != GPU_OK) return result;
        if (!at || at->width != pixels.width || at->height != pixels.height || at->depth != pixels.depth)
            return GPU_BAD_CALL;
        *at = gpu_ConvertPixels(pixels, at->format);
        return GPU_OK;
    }
    int ReadSurface(const GpuSurface& surface, GpuPixels* out) override {
        int result = r.Note("ReadSurface", {surface.face, surface.level});
        GpuPixels* at = PixelsOf(surface);
        if (result != GPU_OK) return result;
        if (!at) return GPU_BAD_CALL;
        *out = *at;
        return GPU_OK;
    }
    // Builds each level from the one above, so the order from 1 upwards matters: level 2 is halved
    // from the new level 1. The pixels passed in are ignored, and faces without levels are passed
    // over.
    int FilterLevels(const GpuTextureRef& texture, const GpuPixels*) override {
        int result = r.Note("FilterLevels", {texture != nullptr});
        // A set failure wins over the complaint about a missing texture.
        if (!texture || result != GPU_OK) return result ? result : GPU_BAD_CALL;
        for (auto& levels : static_cast<RecordedTexture*>(texture.get())->faces)
            for (size_t i = 1; i < levels.size(); ++i) levels[i] = gpu_HalvePixels(levels[i - 1]);
        return GPU_OK;
    }
    // Recorded only: the destination keeps its pixels, and the rectangles are not in the list.
    int StretchRect(const GpuSurface& from, const GpuRect*, const GpuSurface& to, const GpuRect*,
                    uint32_t filter) override {
        return r.Note("StretchRect", {from.texture != nullptr, to.texture != nullptr, filter});
    }

    int BeginScene() override { return r.Note("BeginScene", {}); }
    int EndScene() override { return r.Note("EndScene", {}); }
    // The list has one number without a rectangle and five with one, so Count with just the first
    // finds both.
    int Present(const GpuRect* rect, Window* window) override {
        return rect ? r.Note("Present", {window != nullptr, rect->left, rect->top, rect->right, rect->bottom})
                    : r.Note("Present", {window != nullptr});
    }
    // No pixel changes, and the depth value is not recorded.
    int Clear(const GpuRect* rect, uint32_t flags, uint32_t color, float, uint32_t stencil) override {
        return rect ? r.Note("Clear", {flags, color, stencil, rect->left, rect->top, rect->right, rect->bottom})
                    : r.Note("Clear", {flags, color, stencil});
    }
    int SetGammaRamp(const uint16_t ramp[3][256]) override {
        // The size comes from the recorder's array, 1536 bytes. The parameter is really a pointer,
        // so its own sizeof would be that of a pointer.
        std::memcpy(r.gamma, ramp, sizeof r.gamma);
        return r.Note("SetGammaRamp", {});
    }

    GpuSurface GetBackBuffer() override { return {back_}; }
    GpuSurface GetRenderTarget() override { return s.target; }
    // A new target brings a viewport over all of it, as in Direct3D, so a smaller viewport has to
    // be set afterwards. An empty surface is refused here, while SetDepthStencilSurface accepts
    // one.
    int SetRenderTarget(const GpuSurface& surface) override {
        int result = r.Note("SetRenderTarget", {surface.texture != nullptr, surface.face});
        if (result != GPU_OK || !surface) return result ? result : GPU_BAD_CALL;
        s.target = surface;
        s.viewport = {0, 0, surface.Width(), surface.Height()};
        return GPU_OK;
    }
    GpuSurface GetDepthStencilSurface() override { return s.depth; }
    int SetDepthStencilSurface(const GpuSurface& surface) override {
        int result = r.Note("SetDepthStencilSurface", {surface.texture != nullptr});
        if (result == GPU_OK) s.depth = surface;
        return result;
    }
    // Fills out even when the result set for it is a failure.
    int GetViewport(GpuViewport* out) override {
        *out = s.viewport;
        return r.Note("GetViewport", {});
    }
    int SetViewport(const GpuViewport& v) override {
        int result = r.Note("SetViewport", {v.x, v.y, v.width, v.height});
        if (result == GPU_OK) s.viewport = v;
        return result;
    }

    void SetScissorRect(const GpuRect* rect) override {
        r.Note("SetScissorRect", {rect != nullptr});
        s.scissor = rect ? *rect : GpuRect{};
    }
    void SetRenderState(uint32_t state, uint32_t value) override {
        r.Note("SetRenderState", {state, value});
        // States beyond the table are recorded but not stored.
        if (state < RS_COUNT) s.render[state] = value;
    }
    void SetTextureStageState(int stage, uint32_t state, uint32_t value) override {
        r.Note("SetTextureStageState", {stage, state, value});
        if (Stage(stage) && state < TSS_COUNT) s.stage[static_cast<size_t>(stage)][state] = value;
    }
    void SetSamplerState(int stage, uint32_t state, uint32_t value) override {
        r.Note("SetSamplerState", {stage, state, value});
        if (Stage(stage) && state < SAMP_COUNT) s.sampler[static_cast<size_t>(stage)][state] = value;
    }
    void SetTexture(int stage, const GpuTextureRef& texture) override {
        r.Note("SetTexture", {stage, texture != nullptr});
        if (Stage(stage)) s.textures[static_cast<size_t>(stage)] = texture;
    }
    void SetTransform(uint32_t transform, const Mat4& matrix) override {
        r.Note("SetTransform", {transform});
        // Where Transform gives null the matrix is dropped, and GetTransform answers with the
        // identity.
        if (Mat4* at = s.Transform(transform)) *at = matrix;
    }
    Mat4 GetTransform(uint32_t transform) override {
        Mat4* at = s.Transform(transform);
        return at ? *at : math_FloatIdentity();
    }
    void SetMaterial(const GpuMaterial& material) override {
        r.Note("SetMaterial", {});
        s.material = material;
    }
    void SetLight(int index, const GpuLight& light) override {
        r.Note("SetLight", {index});
        s.lights[index] = light;
    }
    void LightEnable(int index, bool on) override {
        r.Note("LightEnable", {index, on});
        s.Enable(index, on);
    }
    void SetSoftwareVertexProcessing(bool on) override { r.Note("SetSoftwareVertexProcessing", {on}); }
    // The test's validate function runs after the call is recorded, and only if no failure was
    // set. The number of passes is written in either case.
    int ValidateDevice(int* passes) override {
        *passes = r.passes;
        int result = r.Note("ValidateDevice", {});
        return result == GPU_OK && r.validate && !r.validate() ? GPU_FAILED : result;
    }

    // The source is not looked at, so even nonsense gives a shader, which is made from its kind
    // alone.
    int CreateShader(GpuShaderKind kind, std::string_view, GpuShaderRef* out, std::string*) override {
        int result = r.Note("CreateShader", {kind == GpuShaderKind::Pixel});
        *out = result == GPU_OK ? std::make_shared<GpuShader>(kind) : nullptr;
        return result;
    }
    void SetVertexShader(const GpuShaderRef& shader) override {
        r.Note("SetVertexShader", {shader != nullptr});
        s.vertexShader = shader;
    }
    void SetPixelShader(const GpuShaderRef& shader) override {
        r.Note("SetPixelShader", {shader != nullptr});
        s.pixelShader = shader;
    }
    void SetVertexShaderConstantF(int first, const float* values, int count) override {
        r.Note("SetVertexShaderConstantF", {first, count});
        Store(s.vertexConstants, first, values, count);
    }
    void SetPixelShaderConstantF(int first, const float* values, int count) override {
        r.Note("SetPixelShaderConstantF", {first, count});
        Store(s.pixelConstants, first, values, count);
    }
    // Refuses without recording, whatever results the test has set.
    int CreateProgram(std::string_view, std::string_view, GpuProgramRef* out, std::string* errors) override {
        *out = nullptr;
        if (errors) *errors = "the recorder compiles nothing";
        return GPU_NOT_AVAILABLE;
    }
    void SetProgram(const GpuProgramRef& program) override { s.program = program; }

    // Format and declaration replace each other: setting one clears the other, so a draw made with
    // a declaration shows fvf 0.
    void SetFVF(uint32_t format) override {
        r.Note("SetFVF", {format});
        s.fvf = format;
        s.declaration = nullptr;
    }
    void SetVertexDeclaration(const GpuVertexDeclarationRef& declaration) override {
        r.Note("SetVertexDeclaration", {declaration != nullptr});
        s.fvf = 0;
        s.declaration = declaration;
    }
    // The states hold a reference, so a buffer stays alive, and counted, after its owner lets go,
    // until it is replaced or cleared.
    void SetStreamSource(const GpuBufferRef& buffer, int offset, int stride) override {
        r.Note("SetStreamSource", {buffer != nullptr, offset, stride});
        s.stream = buffer, s.streamOffset = offset, s.stride = stride;
    }
    void SetIndices(const GpuBufferRef& buffer) override {
        r.Note("SetIndices", {buffer != nullptr});
        s.indices = buffer;
    }

    int DrawPrimitive(uint32_t type, int start, int count) override {
        int result = r.Note("DrawPrimitive", {type, start, count});
        // The copy starts at the stream offset plus whole vertices: offset 64, start 10 and stride
        // 24 give byte 304.
        if (result == GPU_OK) Draw(type, count, Memory(s.stream), s.streamOffset + start * s.stride, s.stride, {});
        return result;
    }
    // The base moves the start of the vertex copy, so the recorded indices stay as they are in the
    // buffer and count from that base. minIndex and vertices are recorded but do not limit the
    // copy.
    int DrawIndexedPrimitive(uint32_t type, int base, int minIndex, int vertices, int start, int count) override {
        int result = r.Note("DrawIndexedPrimitive", {type, base, minIndex, vertices, start, count});
        // Indices are 16 bits wide, hence two bytes for each step of start.
        if (result == GPU_OK)
            Draw(type, count, Memory(s.stream), s.streamOffset + base * s.stride, s.stride,
                 Indices(Memory(s.indices), start * 2, gpu_VertexCount(type, count)));
        return result;
    }
    int DrawPrimitiveUP(uint32_t type, int count, const void* vertices, int stride) override {
        int result = r.Note("DrawPrimitiveUP", {type, count, stride});
        size_t bytes = static_cast<size_t>(gpu_VertexCount(type, count) * stride);
        if (result == GPU_OK) Draw(type, count, {static_cast<const uint8_t*>(vertices), bytes}, 0, stride, {});
        // A draw from the caller's memory unsets the stream, as in Direct3D 9, here even if the
        // draw failed. Code that goes back to buffers must set it again.
        s.stream = nullptr;
        return result;
    }
    int DrawIndexedPrimitiveUP(uint32_t type, int minIndex, int vertexCount, int count, const uint16_t* indices,
                               const void* vertices, int stride) override {
        int result = r.Note("DrawIndexedPrimitiveUP", {type, minIndex, vertexCount, count, stride});
        // The pointer is to vertex 0, not to minIndex: with minIndex 4, 8 vertices and stride 20,
        // up to 240 bytes may be read.
        size_t bytes = static_cast<size_t>((minIndex + vertexCount) * stride);
        if (result == GPU_OK)
            Draw(type, count, {static_cast<const uint8_t*>(vertices), bytes}, 0, stride,
                 {indices, indices + gpu_VertexCount(type, count)});
        s.stream = s.indices = nullptr;
        return result;
    }

private:
    // Calls for other stages are recorded but change no state.
    static bool Stage(int stage) { return stage >= 0 && stage < GPU_STAGES; }
    // Four floats make a register, and registers outside the table are dropped one by one: with
    // first -1 and count 2, the first four floats are skipped and the next four go to register 0.
    template <class Registers> static void Store(Registers& to, int first, const float* values, int count) {
        for (int i = 0; i < count; ++i)
            if (first + i >= 0 && first + i < static_cast<int>(to.size()))
                std::copy_n(values + i * 4, 4, to[static_cast<size_t>(first + i)].begin());
    }
    // A view of the buffer's memory, not a copy; Draw copies what it needs before the buffer can
    // change. No buffer gives an empty view, and the recorded draw then has no vertices.
    static std::span<const uint8_t> Memory(const GpuBufferRef& buffer) {
        if (!buffer) return {};
        return static_cast<RecordedBuffer*>(buffer.get())->memory;
    }
    // Joins two bytes, the low one first: 0x34 and 0x12 make 0x1234. Indices beyond the memory are
    // left out, so the list may be shorter than count.
    static std::vector<uint16_t> Indices(std::span<const uint8_t> memory, int offset, int count) {
        std::vector<uint16_t> indices;
        for (size_t i = 0, at = static_cast<size_t>(offset); i < static_cast<size_t>(count); ++i, at += 2)
            if (at + 2 <= memory.size()) indices.push_back(static_cast<uint16_t>(memory[at] | memory[at + 1] << 8));
        return indices;
    }
    // Records the draw with its own copy of the data, so later locks do not alter it. Offset and
    // size are cut to the memory there is: of 100 bytes, with offset 48 and 6 vertices of 16
    // bytes, 52 are kept instead of 96. Without primitives nothing is added.
    void Draw(uint32_t type, int count, std::span<const uint8_t> memory, int offset, int stride,
              std::vector<uint16_t> indices) {
        if (count <= 0) return;
        size_t vertices = static_cast<size_t>(gpu_VertexCount(type, count));
        // The highest index decides how many vertices are used: 0, 2 and 5 need 6. It must be
        // found before the list is moved into the draw.
        if (!indices.empty()) vertices = *std::max_element(indices.begin(), indices.end()) + size_t{1};
        GpuDraw draw{type, count, s.fvf, stride, {}, std::move(indices)};
        size_t from = std::min(static_cast<size_t>(std::max(0, offset)), memory.size());
        size_t bytes = std::min(vertices * static_cast<size_t>(stride), memory.size() - from);
        draw.vertices.assign(memory.begin() + static_cast<std::ptrdiff_t>(from),
                             memory.begin() + static_cast<std::ptrdiff_t>(from + bytes));
        r.draws.push_back(std::move(draw));
    }
    // The usage is recorded but changes nothing. As with textures, a set failure comes before the
    // check of the size.
    int CreateBuffer(std::string_view name, int bytes, uint32_t usage, GpuBufferRef* out) {
        *out = nullptr;
        int result = r.Note(name, {bytes, usage});
        if (result != GPU_OK) return result;
        if (bytes <= 0) return GPU_BAD_CALL;
        *out = std::make_shared<RecordedBuffer>(r, bytes);
        return GPU_OK;
    }
    // Makes back buffer and depth surface anew and binds both, with a viewport over the whole.
    // They get no counter, so leftAtReset leaves them out. A width or height of 0 becomes 1, so
    // that there is at least one pixel.
    void MakeBuffers() {
        GpuTextureInfo info;
        info.width = std::max(1, r.presentation.width), info.height = std::max(1, r.presentation.height);
        info.format = r.presentation.format;
        info.usage = USAGE_RENDERTARGET;
        s.target = {back_ = std::make_shared<RecordedTexture>(info, nullptr)};
        info.format = r.presentation.depthFormat;
        info.usage = USAGE_DEPTHSTENCIL;
        s.depth = {std::make_shared<RecordedTexture>(info, nullptr)};
        s.viewport = {0, 0, info.width, info.height};
    }
    GpuRecorder& r;
    GpuStates& s;
    // Kept apart from the target, so that GetBackBuffer still finds it while another target is
    // set.
    GpuTextureRef back_;
};

// Reads the recorder's fields at the time of each question, so a test can change them after the
// adapters were opened. Adapters differ only in identity: caps, modes and memory are common to
// them.
class RecordingGpu : public Gpu {
public:
    explicit RecordingGpu(GpuRecorder& recorder) : r(recorder) {}
    int GetAdapterCount() override { return static_cast<int>(r.adapters.size()); }
    bool GetAdapterIdentifier(int adapter, GpuAdapterIdentity* out) override {
        if (!Known(adapter)) return false;
        *out = r.adapters[static_cast<size_t>(adapter)];
        return true;
    }
    bool GetDeviceCaps(int adapter, GpuCaps* out) override {
        if (Known(adapter)) *out = r.caps;
        return Known(adapter);
    }
    std::vector<GpuDisplayMode> EnumAdapterModes(int, uint32_t) override { return r.modes; }
    int GetDesktopDepth() override { return r.desktopDepth; }
    int GetVideoMemoryMB(int adapter) override { return Known(adapter) ? r.videoMemoryMB : -1; }
    // An empty function means yes and must not be called, hence the check before it. The adapter
    // number is neither checked nor recorded.
    int CheckDeviceType(int, uint32_t display, uint32_t back, bool windowed) override {
        return Answer("CheckDeviceType", {display, back, windowed},
                      !r.deviceType || r.deviceType(display, back, windowed));
    }
    int CheckDeviceFormat(int, uint32_t display, uint32_t usage, GpuTextureKind, uint32_t format) override {
        return Answer("CheckDeviceFormat", {display, usage, format},
                      !r.deviceFormat || r.deviceFormat(display, usage, format));
    }
    int CheckDepthStencilMatch(int, uint32_t display, uint32_t target, uint32_t depth) override {
        return Answer("CheckDepthStencilMatch", {display, target, depth},
                      !r.depthMatch || r.depthMatch(display, target, depth));
    }
    int CheckDeviceMultiSampleType(int, uint32_t, bool, int samples, int* levels) override {
        // Without a function, 2 and 4 samples give one quality level and other counts none. The
        // number is written even when the answer is no.
        int found = r.qualityLevels ? r.qualityLevels(samples) : samples == 2 || samples == 4;
        if (levels) *levels = found;
        return Answer("CheckDeviceMultiSampleType", {samples}, found > 0);
    }
    int CreateDevice(int adapter, bool software, const GpuPresentation& presentation,
                     std::shared_ptr<GpuDevice>* out) override {
        // Releases the caller's old device first. Were it replaced only at the end, its destructor
        // would wipe the states and hasDevice just set up for the new one.
        out->reset();
        int result = r.Note("CreateDevice", {adapter, software, presentation.width, presentation.height});
        if (result != GPU_OK) return result;
        if (r.canPresent && !r.canPresent(presentation)) return GPU_NOT_AVAILABLE;
        // Stored before the device is made, whose constructor reads it, and after the refusals, so
        // that a refused try leaves the old one.
        r.presentation = presentation;
        *out = std::make_shared<RecordingDevice>(r);
        return GPU_OK;
    }

private:
    bool Known(int adapter) const { return adapter >= 0 && adapter < static_cast<int>(r.adapters.size()); }
    // A no turns GPU_OK into GPU_NOT_AVAILABLE, but a failure set for the name wins over either
    // answer. The test's function has already run when the call is recorded, as its answer is an
    // argument here.
    int Answer(std::string_view name, std::initializer_list<int64_t> args, bool yes) {
        int result = r.Note(name, args);
        return result == GPU_OK && !yes ? GPU_NOT_AVAILABLE : result;
    }
    GpuRecorder& r;
};

}   // namespace

// These are starting values, which a test may change before the code under test asks for them.
GpuRecorder::GpuRecorder() : adapters(1) {
    adapters[0].description = "Recorder";
    adapters[0].driver = "none";
    caps.maxTextureWidth = caps.maxTextureHeight = 4096;
    caps.maxTextureAspect = 4096;
    caps.maxSimultaneousTextures = GPU_STAGES;
    caps.maxAnisotropy = 16;
    caps.maxStreams = 1;
    caps.textureOps = 0xffffffff;
    caps.vertexShaderVersion = caps.pixelShaderVersion = 0x200;
    caps.maxVertexShaderConst = GPU_VERTEX_CONSTANTS;
    caps.maxVertexBlendMatrices = 4;
    caps.maxVertexBlendMatrixIndex = 255;
    caps.hardwareTransform = caps.drawTransformed = caps.drawPrimitives2 = caps.drawPrimitives2Ex = true;
    caps.streamOffset = caps.cubeTextures = caps.volumeTextures = true;
    caps.tableFog = caps.wFog = caps.fullscreenGamma = true;
    modes = {{800, 600, 60}, {1024, 768, 60}, {1280, 1024, 60}};
    // The opener holds a pointer to this recorder, so the recorder must stay where it is.
    gpu_SetOpener([this] { return std::make_unique<RecordingGpu>(*this); });
}

// Left in place, the opener would point to a dead recorder.
GpuRecorder::~GpuRecorder() { gpu_SetOpener({}); }

// Adds the call first, so calls that fail are counted too. The result belongs to the name alone,
// not to the numbers.
int GpuRecorder::Note(std::string_view name, std::initializer_list<int64_t> args) {
    calls.push_back({std::string(name), args});
    auto at = results.find(calls.back().name);
    return at == results.end() ? static_cast<int>(GPU_OK) : at->second;
}

int GpuRecorder::Count(std::string_view name) const { return Count(name, {}); }

// Matches calls that begin with the given numbers: a call with 7, 8 is found by none, by 7 and by
// 7, 8, but not by 8 or by 7, 8, 0. The size is compared first, so that std::equal does not read
// past a shorter list.
int GpuRecorder::Count(std::string_view name, std::initializer_list<int64_t> first) const {
    return static_cast<int>(std::count_if(calls.begin(), calls.end(), [&](const GpuCall& call) {
        return call.name == name && call.args.size() >= first.size() &&
               std::equal(first.begin(), first.end(), call.args.begin());
    }));
}
