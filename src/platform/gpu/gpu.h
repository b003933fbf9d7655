// The graphics device: fixed-function and programmable drawing into the back buffer and into textures.
//
// It has the shape and the rules of Direct3D 9 (numbers in gpu_codes.h), so that every module that draws can speak
// to it directly: rows run from the top, depth from 0 to 1, matrices work on row vectors, pixel centres of
// pre-transformed vertices lie on whole numbers. What lies beneath (gpu_Open: OpenGL) never shows.
//
// Calls that return an int can fail and are tested: GPU_OK or another GpuResult. State calls cannot fail; wrong
// stages, states and numbers are ignored. References are shared: what is bound, or saved to be restored later,
// stays alive. Nothing here disturbs state that a caller has set: reading, uploading and presenting included.
// Main thread only.
//
// Tests draw on the real device off-screen, or hand the code under test a RecordingGpu (tests/support).
// The game itself does not call gpu_SetOpener and gpu_ReadTexture.
#pragma once
#include "core/math/floatmath.h"
#include "platform/gpu/gpu_pixels.h"
#include "platform/gpu/gpu_shaders.h"
#include <bit>
#include <functional>
#include <memory>

struct Window;          // a handle only
Window* gpu_Window();   // the program's window (platform/desktop/window.h), or null while there is none

struct GpuRect {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const GpuRect&) const = default;
};
struct GpuViewport {
    int x = 0, y = 0, width = 0, height = 0;
    float minZ = 0, maxZ = 1;
    bool operator==(const GpuViewport&) const = default;
};

// ---- Resources ----

enum class GpuTextureKind { Plain, Cube, Volume };

struct GpuTextureInfo {
    GpuTextureKind kind = GpuTextureKind::Plain;
    int width = 0, height = 0, depth = 1;
    int levels = 1;   // 0 asks for the whole chain; the texture then tells the real count
    GpuFormat format = FMT_A8R8G8B8;
    uint32_t usage = 0;   // USAGE_RENDERTARGET or USAGE_DEPTHSTENCIL: lost at a reset
    int samples = 0;      // 2 and more: a target that is resolved when it is copied or read
};

class GpuTexture {
public:
    explicit GpuTexture(const GpuTextureInfo& i) : info(i) {}
    virtual ~GpuTexture() = default;
    GpuTexture(const GpuTexture&) = delete;
    const GpuTextureInfo info;
};
using GpuTextureRef = std::shared_ptr<GpuTexture>;

// One picture of a texture: what can be drawn into, read or filled. The back buffer and depth buffers are
// textures as well (they cannot be bound to a stage).
struct GpuSurface {
    GpuTextureRef texture;
    int face = 0;   // of a cube: +x -x +y -y +z -z
    int level = 0;
    explicit operator bool() const { return texture != nullptr; }
    bool operator==(const GpuSurface&) const = default;
    int Width() const { return texture ? std::max(1, texture->info.width >> level) : 0; }
    int Height() const { return texture ? std::max(1, texture->info.height >> level) : 0; }
    GpuFormat Format() const { return texture ? texture->info.format : FMT_UNKNOWN; }
};

// Vertices, or 16-bit indices. Lost at a reset.
class GpuBuffer {
public:
    virtual ~GpuBuffer() = default;
    virtual int Size() const = 0;   // bytes
    // `bytes` 0 takes all from the offset on. Flags: GpuLock. One lock at a time.
    virtual int Lock(int offset, int bytes, uint32_t flags, void** data) = 0;
    virtual int Unlock() = 0;
};
using GpuBufferRef = std::shared_ptr<GpuBuffer>;

// Tells when the device has done all that was asked before Issue.
class GpuFence {
public:
    virtual ~GpuFence() = default;
    virtual int Issue() = 0;
    // GPU_OK: reached; GPU_NOT_YET. Waits no longer than this for it, and lets the processor rest meanwhile.
    virtual int Poll(int milliseconds = 0) = 0;
};
using GpuFenceRef = std::shared_ptr<GpuFence>;

// Tells whether a pixel of what was drawn between Begin and End was in sight. One at a time.
class GpuSightTest {
public:
    virtual ~GpuSightTest() = default;
    virtual void Begin() = 0;
    virtual void End() = 0;
    virtual int Poll(bool* seen) = 0;   // GPU_OK or GPU_NOT_YET; does not wait
};
using GpuSightTestRef = std::shared_ptr<GpuSightTest>;

struct GpuElement {
    int offset;
    GpuElementType type;
    GpuElementUsage usage;
    int index = 0;
};
class GpuVertexDeclaration {
public:
    explicit GpuVertexDeclaration(std::vector<GpuElement> e) : elements(std::move(e)) {}
    virtual ~GpuVertexDeclaration() = default;
    const std::vector<GpuElement> elements;
};
using GpuVertexDeclarationRef = std::shared_ptr<GpuVertexDeclaration>;

struct GpuColor {
    float r = 0, g = 0, b = 0, a = 0;
    bool operator==(const GpuColor&) const = default;
};
struct GpuMaterial {
    GpuColor diffuse, ambient, specular, emissive;
    float power = 0;
    bool operator==(const GpuMaterial&) const = default;
};
struct GpuLight {
    GpuLightType type = LIGHT_DIRECTIONAL;
    GpuColor diffuse, specular, ambient;
    Vec3 position, direction;   // world; the way the light travels
    float range = 0, falloff = 0, attenuation0 = 0, attenuation1 = 0, attenuation2 = 0;
    float theta = 0, phi = 0;   // spot cones, full angles
    bool operator==(const GpuLight&) const = default;
};

// ---- The device ----

struct GpuPresentation {
    int width = 0, height = 0;   // of the back buffer
    GpuFormat format = FMT_X8R8G8B8;
    GpuFormat depthFormat = FMT_D24S8;   // the automatic depth buffer
    int samples = 0;                     // 0 or 1: no anti-aliasing
    int quality = 0;                     // of the driver's own kind of anti-aliasing; OpenGL has none
    Window* window = nullptr;            // null: a hidden one, as in tests
    bool windowed = true;
    int verticalBlanks = 0;   // to wait for at each Present, 0 to 4
    int refreshRate = 0;      // full screen; 0: as it is
};

class GpuDevice {
public:
    virtual ~GpuDevice() = default;

    // Life. Reset needs all targets, depth buffers and buffers of callers released; plain, cube and volume
    // textures survive it, and so does every state but targets and viewport.
    virtual int TestCooperativeLevel() = 0;   // GPU_OK, GPU_LOST or GPU_NOT_RESET
    virtual int Reset(const GpuPresentation& presentation) = 0;
    virtual int64_t GetAvailableTextureMem() = 0;   // bytes

    // Resources. The reference is empty after a failure.
    virtual int CreateTexture(const GpuTextureInfo& info, GpuTextureRef* out) = 0;
    virtual int CreateVertexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) = 0;
    virtual int CreateIndexBuffer(int bytes, uint32_t usage, GpuBufferRef* out) = 0;
    virtual int CreateVertexDeclaration(std::vector<GpuElement> elements, GpuVertexDeclarationRef* out) = 0;
    virtual int CreateFence(GpuFenceRef* out) = 0;
    virtual int CreateSightTest(GpuSightTestRef*) { return GPU_FAILED; }   // a device need not have them

    // Pixels. Write converts to the surface's format (compressing to DXT) and takes a picture of its whole size;
    // of a volume's level, all slices. Read gives the surface's own format, resolved.
    virtual int WriteSurface(const GpuSurface& surface, const GpuPixels& pixels) = 0;
    virtual int ReadSurface(const GpuSurface& surface, GpuPixels* out) = 0;
    // Box-filters every level below the first. Who still has the first one's pixels brings them, which saves reading
    // them back.
    virtual int FilterLevels(const GpuTextureRef& texture, const GpuPixels* first = nullptr) = 0;
    // Copies and stretches between colour surfaces on the device; null rectangles: whole. TEXF_POINT or _LINEAR.
    virtual int StretchRect(const GpuSurface& from, const GpuRect* fromRect, const GpuSurface& to,
                            const GpuRect* toRect, uint32_t filter) = 0;

    // The frame
    virtual int BeginScene() = 0;
    virtual int EndScene() = 0;
    virtual void StartDrawing() {}   // what was drawn so far need not wait for the rest of the frame
    // A rectangle shows only that part; a window other than the device's gets a copy, or GPU_FAILED.
    virtual int Present(const GpuRect* rect = nullptr, Window* window = nullptr) = 0;
    virtual int Clear(const GpuRect* rect, uint32_t flags, uint32_t color, float z, uint32_t stencil) = 0;
    virtual int SetGammaRamp(const uint16_t ramp[3][256]) = 0;   // red, green, blue; applied when presenting

    // Targets. A new colour target makes the viewport its whole size with depth 0 to 1. No depth surface: no test.
    virtual GpuSurface GetBackBuffer() = 0;
    virtual GpuSurface GetRenderTarget() = 0;
    virtual int SetRenderTarget(const GpuSurface& surface) = 0;
    virtual GpuSurface GetDepthStencilSurface() = 0;
    virtual int SetDepthStencilSurface(const GpuSurface& surface) = 0;
    virtual int GetViewport(GpuViewport* out) = 0;
    virtual int SetViewport(const GpuViewport& viewport) = 0;
    virtual void
    SetScissorRect(const GpuRect* rect) = 0;   // draws change nothing outside; null: no limit. Not of Clear

    // State
    virtual void SetRenderState(uint32_t state, uint32_t value) = 0;
    void SetRenderStateF(uint32_t state, float value) { SetRenderState(state, std::bit_cast<uint32_t>(value)); }
    virtual void SetTextureStageState(int stage, uint32_t state, uint32_t value) = 0;   // stages 0 to 7
    virtual void SetSamplerState(int stage, uint32_t state, uint32_t value) = 0;
    void SetSamplerStateF(int stage, uint32_t state, float value) {
        SetSamplerState(stage, state, std::bit_cast<uint32_t>(value));
    }
    virtual void SetTexture(int stage, const GpuTextureRef& texture) = 0;
    virtual void SetTransform(uint32_t transform, const Mat4& matrix) = 0;
    virtual Mat4 GetTransform(uint32_t transform) = 0;
    virtual void SetMaterial(const GpuMaterial& material) = 0;
    virtual void SetLight(int index, const GpuLight& light) = 0;   // any index from 0; eight can be lit at once
    virtual void LightEnable(int index, bool on) = 0;
    virtual void SetSoftwareVertexProcessing(bool on) = 0;   // no effect here
    // Could the present stage setup be drawn? GPU_OK and the number of passes it takes.
    virtual int ValidateDevice(int* passes) = 0;

    // Shaders (gpu_shaders.h). Null gives the fixed function back. Constants are registers of four numbers that
    // stay when shaders change. A program replaces both shaders while it is set.
    virtual int CreateShader(GpuShaderKind kind, std::string_view text, GpuShaderRef* out, std::string* errors) = 0;
    virtual void SetVertexShader(const GpuShaderRef& shader) = 0;
    virtual void SetPixelShader(const GpuShaderRef& shader) = 0;
    virtual void SetVertexShaderConstantF(int first, const float* values, int count) = 0;
    virtual void SetPixelShaderConstantF(int first, const float* values, int count) = 0;
    virtual int CreateProgram(std::string_view vertexText, std::string_view pixelText, GpuProgramRef* out,
                              std::string* errors) = 0;
    virtual void SetProgram(const GpuProgramRef& program) = 0;

    // Drawing. Counts are primitives; zero or fewer draw nothing. The offset of a stream is in bytes.
    virtual void SetFVF(uint32_t format) = 0;
    virtual void SetVertexDeclaration(const GpuVertexDeclarationRef& declaration) = 0;
    virtual void SetStreamSource(const GpuBufferRef& buffer, int offset, int stride) = 0;
    virtual void SetIndices(const GpuBufferRef& buffer) = 0;
    virtual int DrawPrimitive(uint32_t type, int startVertex, int count) = 0;
    virtual int DrawIndexedPrimitive(uint32_t type, int baseVertex, int minIndex, int vertexCount, int startIndex,
                                     int count) = 0;
    // From the caller's memory. They leave no stream (and no indices) set.
    virtual int DrawPrimitiveUP(uint32_t type, int count, const void* vertices, int stride) = 0;
    virtual int DrawIndexedPrimitiveUP(uint32_t type, int minIndex, int vertexCount, int count, const uint16_t* indices,
                                       const void* vertices, int stride) = 0;
};

// ---- The adapters of this machine, and the door to a device ----

struct GpuAdapterIdentity {
    std::string description, driver;
    uint16_t driverVersion[4] = {};   // product, version, sub-version, build
    uint32_t vendorId = 0, deviceId = 0, subsystemId = 0;
    struct Guid {
        uint32_t a = 0;
        uint16_t b = 0, c = 0;
        uint8_t d[8] = {};
        bool operator==(const Guid&) const = default;
    } guid;
    bool whql = false;
};

struct GpuCaps {
    int maxTextureWidth = 0, maxTextureHeight = 0, maxTextureAspect = 0;
    int maxSimultaneousTextures = 0;
    int maxAnisotropy = 1;
    int maxStreams = 0;
    uint32_t textureOps = 0;       // bit (operation - 1) for each GpuTextureOp
    int vertexShaderVersion = 0;   // major x 256 + minor
    int pixelShaderVersion = 0;
    int maxVertexShaderConst = 0;
    int maxVertexBlendMatrices = 0;
    int maxVertexBlendMatrixIndex = 0;
    bool hardwareTransform = false;   // transform and lighting
    bool drawTransformed = false;     // the driver levels of old: 5, 6, 7
    bool drawPrimitives2 = false;
    bool drawPrimitives2Ex = false;
    bool streamOffset = false;   // and 9
    bool texturesNonLocal = false;
    bool cubeTextures = false, volumeTextures = false;
    bool tableFog = false, wFog = false;
    bool fullscreenGamma = false;
};
constexpr uint32_t gpu_OpBit(uint32_t operation) { return 1u << (operation - 1); }

struct GpuDisplayMode {
    int width = 0, height = 0, refreshRate = 0;
};

class Gpu {
public:
    virtual ~Gpu() = default;
    virtual int GetAdapterCount() = 0;
    virtual bool GetAdapterIdentifier(int adapter, GpuAdapterIdentity* out) = 0;
    virtual bool GetDeviceCaps(int adapter, GpuCaps* out) = 0;
    virtual std::vector<GpuDisplayMode> EnumAdapterModes(int adapter, uint32_t format) = 0;
    virtual int GetDesktopDepth() = 0;               // bits per pixel: 32
    virtual int GetVideoMemoryMB(int adapter) = 0;   // 0 unknown, -1 when asking failed

    virtual int CheckDeviceType(int adapter, uint32_t display, uint32_t backBuffer, bool windowed) = 0;
    virtual int CheckDeviceFormat(int adapter, uint32_t display, uint32_t usage, GpuTextureKind kind,
                                  uint32_t format) = 0;
    virtual int CheckDepthStencilMatch(int adapter, uint32_t display, uint32_t target, uint32_t depth) = 0;
    // `samples` 1 asks for the driver's own kind, of which there are `qualityLevels`.
    virtual int CheckDeviceMultiSampleType(int adapter, uint32_t format, bool windowed, int samples,
                                           int* qualityLevels) = 0;

    // One device at a time. `softwareVertices` is a second try that callers make; it changes nothing here.
    virtual int CreateDevice(int adapter, bool softwareVertices, const GpuPresentation& presentation,
                             std::shared_ptr<GpuDevice>* out) = 0;
};

std::unique_ptr<Gpu> gpu_Open();   // null when this machine can draw nothing
// Tests put their own adapters in its place; an empty function gives the real ones back.
void gpu_SetOpener(std::function<std::unique_ptr<Gpu>()> opener);

// ---- Textures from image files ----

struct GpuLoadOptions {
    int levels = 0;                   // 0 the whole chain, -1 as many as the file has
    GpuFormat format = FMT_UNKNOWN;   // the file's own, or A8R8G8B8 when the device lacks that
};
// Missing levels are box-filtered. `file` (optional) gets the size and format that the file had.
int gpu_LoadTexture(GpuDevice& device, std::span<const uint8_t> data, const GpuLoadOptions& options, GpuTextureRef* out,
                    GpuTextureInfo* file = nullptr);
// Every face and level of a texture, for saving.
int gpu_ReadTexture(GpuDevice& device, const GpuTextureRef& texture, GpuImageFile* out);
