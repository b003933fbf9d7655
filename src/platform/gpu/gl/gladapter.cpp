// What the driver can do, in the words of the device's interface. There is one adapter.
#include "platform/desktop/window.h"
#include "platform/gpu/gl/resources/gltextures.h"
#include "platform/gpu/gl/window/glcontext.h"
#include "platform/gpu/gpu_states.h"

namespace {

// Watches the device without keeping it alive. Once its last owner lets go, CreateDevice can make
// another.
std::weak_ptr<GpuDevice> device;   // one at a time

// Adapter 0 is the only one that exists here, and FMT_X8R8G8B8 the only display format accepted.
// Questions about anything else are answered with a failure, an empty list or -1.
class GlGpu : public Gpu {
public:
    int GetAdapterCount() override { return 1; }
    bool GetAdapterIdentifier(int adapter, GpuAdapterIdentity* out) override {
        if (adapter != 0) return false;
        *out = {};   // vendor 0: no workaround for old adapters applies
        out->description = gl_Facts().renderer;
        out->driver = gl_Facts().vendor + " " + gl_Facts().version;
        return true;
    }
    bool GetDeviceCaps(int adapter, GpuCaps* out) override {
        if (adapter != 0) return false;
        GpuCaps c;
        // With the aspect limit equal to the size limit, the narrowest strip is allowed at full
        // length.
        c.maxTextureWidth = c.maxTextureHeight = c.maxTextureAspect = gl_Facts().maxTextureSize;
        c.maxSimultaneousTextures = GPU_STAGES;
        c.maxAnisotropy = gl_Facts().maxAnisotropy;
        c.maxStreams = 1;
        // Sets one bit for each operation, both ends of the range included.
        for (uint32_t op = TOP_DISABLE; op <= TOP_LERP; ++op) c.textureOps |= gpu_OpBit(op);
        c.vertexShaderVersion = c.pixelShaderVersion = 0x200;
        c.maxVertexShaderConst = GPU_VERTEX_CONSTANTS;
        c.maxVertexBlendMatrices = 4;
        c.maxVertexBlendMatrixIndex = 255;
        c.hardwareTransform = c.drawTransformed = c.drawPrimitives2 = c.drawPrimitives2Ex = c.streamOffset = true;
        c.cubeTextures = c.volumeTextures = c.tableFog = c.wFog = c.fullscreenGamma = true;
        *out = c;
        return true;
    }
    std::vector<GpuDisplayMode> EnumAdapterModes(int adapter, uint32_t format) override {
        std::vector<GpuDisplayMode> modes;
        if (adapter != 0 || format != FMT_X8R8G8B8) return modes;
        // The refresh rate is always given as 60, since only width and height are taken from the
        // window's modes.
        for (const DisplayMode& m : win_DisplayModes()) modes.push_back({m.width, m.height, 60});
        return modes;
    }
    int GetDesktopDepth() override { return 32; }   // whatever the display says: it means 24 of colour
    // A fixed figure; the driver isn't asked.
    int GetVideoMemoryMB(int adapter) override { return adapter == 0 ? 512 : -1; }

    int CheckDeviceType(int adapter, uint32_t display, uint32_t back, bool) override {
        return Answer(adapter == 0 && display == FMT_X8R8G8B8 && (back == FMT_X8R8G8B8 || back == FMT_A8R8G8B8));
    }
    int CheckDeviceFormat(int adapter, uint32_t display, uint32_t usage, GpuTextureKind kind,
                          uint32_t format) override {
        const GlFormat* f = gl_FormatOf(format);
        if (adapter != 0 || display != FMT_X8R8G8B8 || !f) return GPU_NOT_AVAILABLE;
        // Depth use is decided first and by the format alone. Past this line depth formats are
        // refused, as are compressed volume textures. A render target also needs a format marked
        // as a target; a plain texture needs only a known one.
        if (usage & USAGE_DEPTHSTENCIL) return Answer(gpu_IsDepth(format));
        if (gpu_IsDepth(format) || (kind == GpuTextureKind::Volume && gpu_IsDxt(format))) return GPU_NOT_AVAILABLE;
        return Answer(!(usage & USAGE_RENDERTARGET) || f->target);
    }
    int CheckDepthStencilMatch(int adapter, uint32_t display, uint32_t target, uint32_t depth) override {
        const GlFormat* f = gl_FormatOf(target);
        return Answer(adapter == 0 && display == FMT_X8R8G8B8 && f && f->target && gl_FormatOf(depth) &&
                      gpu_IsDepth(depth));
    }
    int CheckDeviceMultiSampleType(int adapter, uint32_t format, bool, int samples, int* qualityLevels) override {
        // A power of two has a single bit set: 4 & 3 is 0, but 6 & 5 is 4, so 6 is refused. One
        // sample or none doesn't count as multisampling.
        bool good = adapter == 0 && samples >= 2 && (samples & (samples - 1)) == 0 &&
                    samples <= gl_Facts().maxSamples && gl_FormatOf(format);
        // Written in both cases: 1 level when it is available, otherwise 0.
        if (qualityLevels) *qualityLevels = good;
        return Answer(good);
    }

    int CreateDevice(int adapter, bool, const GpuPresentation& presentation, std::shared_ptr<GpuDevice>* out) override {
        // Cleared before the check for a living device. If the caller passes the pointer that was
        // the old device's last owner, the device is released here and a new one can be made.
        out->reset();
        if (adapter != 0 || presentation.width <= 0 || presentation.height <= 0 || !device.expired())
            return GPU_BAD_CALL;
        // A window is optional, but if given it must be the program's own.
        if (presentation.window && presentation.window != gpu_Window()) return GPU_BAD_CALL;
        // The context has to be current before the device is created. Without a window it is asked
        // for in the form that needs none.
        if (!gl_MakeCurrent(presentation.window != nullptr)) return GPU_FAILED;
        int result = gl_CreateDevice(presentation, out);
        device = *out;
        return result;
    }

private:
    // Turns a yes or no into the interface's result codes; wrong arguments to CreateDevice get
    // GPU_BAD_CALL instead.
    static int Answer(bool yes) { return yes ? GPU_OK : GPU_NOT_AVAILABLE; }
};

}   // namespace

// Keeps a context that is already current and makes one only if there is none. Null means that no
// context could be had.
std::unique_ptr<Gpu> gl_Open() {
    if (!gl_IsCurrent() && !gl_MakeCurrent(gpu_Window() != nullptr)) return nullptr;
    return std::make_unique<GlGpu>();
}
