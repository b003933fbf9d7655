/*
 * Owns the graphics device and carries it through its life: Startup opens the adapters, Init
 * creates the device and what the layer needs on it, Shutdown and Close undo the two. Between them
 * the device may be reset, because it was lost or because mode or window change, and all these
 * ways meet in ResetWith, which releases what a reset destroys and has it made again. Callers put
 * the release and creation of the main buffers around that. Everything works on the shared
 * Ghw::device and Ghw::state.
 */
#include "gfx/ghw/device/device.h"
#include "core/log/log.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/device/modes.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/resource/target.h"
#include "platform/desktop/window.h"
#include <cstring>

GhwDevice Ghw::device;
GhwState Ghw::state;

// ---- Start-up and what it knows ----

int Ghw::Startup() {
    if (device.adapters) {
        Log("Error: Corvane has already been initted\n");
        return GHW_ALREADY_STARTED;
    }
    device.info.os = 0;
    device.adapters = gpu_Open();
    if (!device.adapters) {
        Log("Error: Could not create Direct3D9 object\n");
        return GHW_NO_GRAPHICS;
    }
    // The count has to be set before the loop, since GetDriverVersion checks its argument against
    // it through Identify.
    device.adapterCount = device.adapters->GetAdapterCount();
    device.desktopDepth = device.adapters->GetDesktopDepth();
    for (int i = 0; i < device.adapterCount; ++i) {
        GpuAdapterIdentity a;
        if (!device.adapters->GetAdapterIdentifier(i, &a)) continue;
        LogF("Device %d:  %s\n", i, a.description.c_str());
        LogF("           %s\n", a.driver.c_str());
        LogF("           %s\n", GetDriverVersion(i));
        LogF("           %04X %04X %04X\n", a.vendorId, a.deviceId, a.subsystemId);
        LogF("           %s\n", GuidText(a.guid).c_str());
        // All adapters are logged, but device.info describes only the first.
        if (i > 0) continue;
        GhwAdapterInfo& info = device.info;
        info.vendorId = static_cast<uint16_t>(a.vendorId);
        info.deviceId = static_cast<uint16_t>(a.deviceId);
        std::copy(std::begin(a.driverVersion), std::end(a.driverVersion), info.driverVersion);
        std::memset(info.description, 0, sizeof info.description);
        a.description.copy(info.description, 4);
    }
    Log("<BREAK>");
    return 0;
}

// Afterwards Startup can run again, as it looks at device.adapters alone. A device made by Init is
// not touched here; that is the work of Shutdown.
int Ghw::Close() {
    if (!device.adapters) return GHW_NOT_STARTED;
    device.adapters = nullptr;
    return 0;
}

int Ghw::GetAdapterCount() { return device.adapterCount; }

// The common check for the queries below. The adapter count outlives Close, so it proves nothing
// unless the adapters are tested first.
static bool Identify(int adapter, GpuAdapterIdentity* out) {
    return Ghw::device.adapters && adapter >= 0 && adapter < Ghw::device.adapterCount &&
           Ghw::device.adapters->GetAdapterIdentifier(adapter, out);
}

// The text lies in a static string that the next call overwrites; copy it to keep it. Null for an
// adapter that does not exist.
const char* Ghw::GetAdapterName(int adapter) {
    static std::string name;
    GpuAdapterIdentity a;
    if (!Identify(adapter, &a)) return nullptr;
    name = a.description;
    return name.c_str();
}

int Ghw::GetAdapterGuid(int adapter, GpuAdapterIdentity::Guid* out) {
    if (!device.adapters) return GHW_NOT_STARTED;
    GpuAdapterIdentity a;
    if (!out || !Identify(adapter, &a)) return GHW_BAD_ARGUMENT;
    *out = a.guid;
    return 0;
}

const char* Ghw::GetDriverVersion(int adapter) {
    // Four numbers of up to 65535 with their dots take 23 characters, so 32 are enough. The next
    // call overwrites the buffer.
    static char version[32];
    GpuAdapterIdentity a;
    if (!Identify(adapter, &a)) return nullptr;
    const uint16_t* v = a.driverVersion;
    std::snprintf(version, sizeof version, "%d.%d.%d.%d", v[0], v[1], v[2], v[3]);
    return version;
}

void Ghw::GetAdapterInfo(GhwAdapterInfo* out) { *out = device.info; }
Gpu* Ghw::GetD3D() { return device.adapters.get(); }
GpuDevice* Ghw::GetDevice() { return device.device.get(); }

// Needs an existing device. The compiler's messages go to the problem log under `name`, so callers
// have only the result to look at.
bool Ghw::CreateShader(GpuShaderKind kind, const std::string& text, GpuShaderRef* shader, const char* name) {
    std::string errors;
    if (device.device->CreateShader(kind, text, shader, &errors) == GPU_OK) return true;
    log_Problem("%s: %s", name, errors.c_str());
    return false;
}

// ---- Creation ----

static const char* DisplayName(bool windowed) { return windowed ? "Windowed" : "Fullscreen"; }

// Called once a device or a mode has been accepted, so that these fields never describe a
// combination that failed.
static void Record(const GhwCombination& found) {
    Ghw::device.forceResend = true;
    Ghw::device.zFunc = CMP_LESSEQUAL;
    Ghw::device.stencilBits = found.stencilBits;
    Ghw::device.displayFormat = found.display;
    Ghw::device.depthFormat = found.depth;
}

// The device's own depth buffer and fence: lost at a reset.
static void TakeDeviceObjects() {
    Ghw::device.depthSurface = Ghw::device.device->GetDepthStencilSurface();
    if (!Ghw::device.depthSurface)
        Ghw::LogF("Could not retrieve depthstencil surface...  (%08X)", static_cast<unsigned>(GPU_FAILED));
    // The new fence has not been issued yet; with the old flag WaitForGpu would poll it for work
    // that it never marked.
    Ghw::device.fenceIssued = false;
    int result = Ghw::device.device->CreateFence(&Ghw::device.fence);
    if (result != GPU_OK) Ghw::LogF("Could not create event query mechanism...  (%08X)", static_cast<unsigned>(result));
}

static void DropDeviceObjects() {
    Ghw::device.depthSurface = {};
    Ghw::device.savedTarget = {};
    Ghw::device.fence = nullptr;
}

static void ReportAntialiasing(int asked) {
    std::string text;
    // A first sample count other than 0 means that the list is filled, as with 2 and 4 for "2x
    // 4x". Otherwise only the number of modes is known, and 4 of them are shown as "0-3".
    if (Ghw::device.aaModes > 0 && Ghw::device.aaSamples[0]) {
        text = "Maskable AA: ";
        for (int i = 0; i < Ghw::device.aaModes; ++i) text += std::to_string(Ghw::device.aaSamples[i]) + "x ";
        text += "\n";
    } else if (Ghw::device.aaModes > 0) {
        text = "Non-maskable AA: 0-" + std::to_string(Ghw::device.aaModes - 1) + "\n";
    } else if (asked) {
        text = "AA not supported: 0\n";
    }
    if (!text.empty()) Ghw::Log(text.c_str());
}

static void ReportHardware() {
    GhwDevice& device = Ghw::device;
    int64_t bytes = Ghw::QueryDisplayDevice(device.adapter);
    // The field has 32 bits, so 4 GB are stored as INT32_MAX, while the log line below still shows
    // 4096Mb from the full number.
    device.info.videoMemory = static_cast<int32_t>(std::clamp<int64_t>(bytes, 0, INT32_MAX));
    if (bytes > 0)
        Ghw::LogF("Approx Vid Mem: %dMb\n", static_cast<int>(bytes >> 20));
    else
        Ghw::Log("Approx Vid Mem: Unknown\n");
    Ghw::DetectHardware();
    GhwCaps caps;
    Ghw::GetCaps(&caps);
    Ghw::Log(device.quirks.whql ? "Driver:   WHQL certified\n" : "Driver:   non-WHQL certified\n");
    Ghw::LogDriverLevel(caps);
    GpuCaps c;
    device.adapters->GetDeviceCaps(device.adapter, &c);
    // The version has its major number in the high byte and the minor one in the low byte: 0x0300
    // is logged as 3.0.
    Ghw::LogF("Max VS Version:%d.%d\nMax PS Version:%d.%d\n", c.vertexShaderVersion >> 8, c.vertexShaderVersion & 255,
              c.pixelShaderVersion >> 8, c.pixelShaderVersion & 255);
}

static int CreateDevice(Window* window, GhwModeRequest request, int depth) {
    GhwDevice& device = Ghw::device;
    if (device.device) return GHW_ALREADY_STARTED;
    if (!device.adapters) return GHW_NO_GRAPHICS;
    if (request.adapter < 0 || request.adapter >= device.adapterCount) return GHW_BAD_ARGUMENT;
    // A window shares the desktop's colours, so the depth asked for counts only in fullscreen.
    if (request.windowed) request.depthClass = device.desktopDepth;
    Ghw::LogF("CreateDevice:  device:%d   %dx%d  %s  %s  %s  aa%d  v%d\n", request.adapter, request.width,
              request.height, depth == 1 ? "Z" : "NoZ", DisplayName(request.windowed),
              Ghw::ClassName(request.depthClass), request.aa, request.vsync);
    GhwCombination found;
    if (int result = Ghw::ChooseMode(request, &device.presentation, &found)) return result;
    device.presentation.window = window;

    int result = GPU_FAILED;
    // Software vertex processing is the second choice, tried only if the device cannot be had with
    // the hardware's.
    for (bool softwareVertices : {false, true}) {
        result = device.adapters->CreateDevice(request.adapter, softwareVertices, device.presentation, &device.device);
        if (result == GPU_OK) break;
    }
    if (result != GPU_OK || !device.device) {
        Ghw::LogF(result == GPU_OK ? "Initialize returned NULL device...  (%8X)\n" : "Failed to initialize...  (%8X)\n",
                  static_cast<unsigned>(result));
        // Left null, so that another attempt is not turned away as already started.
        device.device = nullptr;
        return GHW_FAILED;
    }
    device.adapter = request.adapter;
    Record(found);
    TakeDeviceObjects();
    ReportHardware();
    ReportAntialiasing(request.aa);
    Ghw::Log("<BREAK>");
    return 0;
}

static void PlaceWindow() {
    const GpuPresentation& p = Ghw::device.presentation;
    // Reads the presentation that the device accepted, so it has to follow a successful creation
    // or mode change.
    win_SetMode(p.width, p.height, !p.windowed);
}

// ---- Resets ----

// Everything that does not survive a reset. Its owners' contents are gone; they fill them again.
static void ReleaseResources() {
    GDynamicIB::PreResetCB();
    GDynamicVB::PreResetCB();
    GStaticIB::PreResetCB();
    GStaticVB::PreResetCB();
    GTexRT::PreResetCB();
    GTexCube::PreResetCB();
    DropDeviceObjects();
}

// The exact reverse of the order in ReleaseResources. Depth buffer and fence are not among these:
// TakeDeviceObjects fetches them, and it has to run first.
static void RemakeResources() {
    GTexCube::PostResetCB();
    GTexRT::PostResetCB();
    GStaticVB::PostResetCB();
    GStaticIB::PostResetCB();
    GDynamicVB::PostResetCB();
    GDynamicIB::PostResetCB();
}

static int ResetWith(const GpuPresentation& presentation) {
    GhwDevice& device = Ghw::device;
    Ghw::Log("Resetting device....\n");
    if (device.preReset) device.preReset();
    ReleaseResources();
    int result = device.device->Reset(presentation);
    if (result != GPU_OK) return result;
    // Stored only now, so that a mode which failed is not repeated by the next Ghw::Reset.
    device.presentation = presentation;
    // The reset has put the device's states back to their defaults, so what was sent before no
    // longer counts.
    device.forceResend = true;
    TakeDeviceObjects();
    device.device->SetSoftwareVertexProcessing(false);
    RemakeResources();
    Ghw::ResetMaterialStates();
    if (device.postReset) device.postReset();
    return GPU_OK;
}

int Ghw::Reset() { return device.device && ResetWith(device.presentation) == GPU_OK ? 0 : int{GHW_FAILED}; }

// To be asked before drawing; only 0 allows it. While the device is lost nothing can be done but
// wait. Once it reports GPU_NOT_RESET it is reset here, and the following call can then return 0.
int Ghw::CheckDeviceLost() {
    if (!state.started) return GHW_NOT_STARTED;
    int health = device.device->TestCooperativeLevel();
    if (health == GPU_OK) return 0;
    if (health == GPU_LOST) return GHW_DEVICE_LOST;
    if (health == GPU_NOT_RESET) {
        ReleaseMainBuffers();
        // The main buffers stay released after a failure, and the next call tries again for as
        // long as the device asks for a reset.
        if (Reset() != 0) return GHW_FAILED;
        CreateMainBuffers();
        SendDefaultStates(true);
        RestoreGamma();
    }
    return GHW_FAILED;   // this frame is skipped as well
}

static int ChangeDeviceMode(GhwModeRequest request) {
    GhwDevice& device = Ghw::device;
    if (!device.device) return GHW_NOT_STARTED;
    if (request.windowed) request.depthClass = device.desktopDepth;
    Ghw::LogF("ChangeDeviceMode:  device:%d   %dx%d  %s  %s  aa%d\n", request.adapter, request.width, request.height,
              DisplayName(request.windowed), Ghw::ClassName(request.depthClass), request.aa);
    // Filled apart from device.presentation, so a mode that ChooseMode rejects returns before
    // anything is released or changed in it.
    GpuPresentation presentation;
    GhwCombination found;
    if (int result = Ghw::ChooseMode(request, &presentation, &found)) return result;
    // A change of mode keeps the window that the device already draws to.
    presentation.window = device.presentation.window;
    if (int result = ResetWith(presentation); result != GPU_OK) {
        Ghw::LogF("Failed to reinitialize...  (%8X)\n", static_cast<unsigned>(result));
        return GHW_FAILED;
    }
    Record(found);
    Ghw::Log("<BREAK>");
    return 0;
}

int Ghw::ChangeMode(int width, int height, bool windowed, int depthClass, int aa, bool vsync) {
    if (!device.device) return GHW_NOT_STARTED;
    ReleaseMainBuffers();
    bool antialiased = device.antialias;
    int result = ChangeDeviceMode({device.adapter, width, height, windowed, depthClass, aa, vsync});
    if (result == 0)
        PlaceWindow();
    else
        device.antialias = antialiased;   // the old mode goes on
    // Needed after a failure too, since the buffers were released before the attempt.
    CreateMainBuffers();
    SendDefaultStates(true);
    RestoreGamma();
    return result;
}

int Ghw::UpdateWindow(Window* window, int width, int height) {
    // Written straight into the stored presentation because Reset reads its mode from there. These
    // values remain even if the reset fails, and later resets use them.
    device.presentation.window = window;
    device.presentation.width = width;
    device.presentation.height = height;
    ReleaseMainBuffers();
    LogF("UpdateWindow: %d,%d\n", width, height);
    if (Reset() != 0) {
        Log("UpdateWindow failed\n");
        return GHW_FAILED;
    }
    CreateMainBuffers();
    SendDefaultStates(true);
    return 0;
}

// ---- The layer's life ----

int Ghw::Init(Window* window, int adapter, int width, int height, int depth, bool windowed, int depthClass, int aa,
              bool vsync) {
    if (!window) return GHW_BAD_WINDOW;
    // Startup has to come first: without adapters this returns GHW_NO_GRAPHICS. A second Init
    // without Shutdown is refused here as well, before anything of the running device is touched.
    if (int result = CreateDevice(window, {adapter, width, height, windowed, depthClass, aa, vsync}, depth))
        return result;
    PlaceWindow();
    RemakeResources();   // of owners that outlived the device before this one
    CreateMainBuffers();
    FreeAllMaterials();
    FreeAllTextures();
    FreeAllVolumeTextures();   // those of the device before would be found by their names
    ReadCaps(&state.caps, device.adapter);
    // The smaller side counts, so that one limit holds for both directions: 4096 x 2048 gives
    // 2048.
    SetTextureLimit(std::min(state.caps.maxTextureWidth, state.caps.maxTextureHeight));
    ClearTextureSlots();   // a new device knows nothing of what was sent to the last
    // Has to follow FreeAllMaterials, which would take the default materials away again.
    CreateDefaultMaterials();
    SendDefaultStates(false);
    device.wanted.cull = CULL_NONE;
    state.fogMode = -1;
    // Set last: until then CheckDeviceLost answers GHW_NOT_STARTED and does not reach for the
    // device.
    state.started = true;
    return 0;
}

// Leaves the adapters open, so Init may follow without another Startup. Resources, depth buffer
// and fence are let go while the device still exists, and only then the device itself.
int Ghw::Shutdown() {
    if (owners.freeAllImages) owners.freeAllImages();
    FreeAllMaterials();
    FreeAllTextures();
    ReleaseMainBuffers();
    ReportObjects();
    ReleaseResources();
    if (device.device) Log("Destroying device....\n");
    device.device = nullptr;
    state.started = state.inScene = false;
    return 0;
}

// The size is not looked at. One combination of the depth class that works in fullscreen is
// enough; a class without combinations is a bad argument, an unknown adapter a failure.
int Ghw::ValidateDisplayMode(int adapter, int, int, int depthClass) {
    std::vector<GhwCombination> rows = CombinationsOf(depthClass);
    if (rows.empty()) return GHW_BAD_ARGUMENT;
    GpuAdapterIdentity a;
    if (!Identify(adapter, &a)) return GHW_FAILED;
    for (const GhwCombination& row : rows)
        if (TestCombination(adapter, row, /*windowed=*/false)) return GHW_MODE_USABLE;
    return GHW_FAILED;
}

// Only remembers the window. The one that the device presents to is set by Init and UpdateWindow.
int Ghw::SetWindow(Window* window) {
    state.window = window;
    return 0;
}

// Either may be null. `pre` runs while the resources still exist, `post` once they have been made
// again and the material states are reset.
void Ghw::SetResetCallbacks(void (*pre)(), void (*post)()) {
    device.preReset = pre;
    device.postReset = post;
}

void Ghw::IssueGpuFence() { device.fenceIssued = device.fence && device.fence->Issue() == GPU_OK; }

// Returns 1 when the GPU has reached the fence or there is none to wait for, and 0 when the time
// ran out first.
int Ghw::WaitForGpu(int milliseconds) {
    if (!device.fence || !device.fenceIssued) return 1;
    return device.fence->Poll(milliseconds) != GPU_NOT_YET;   // a lost device keeps nobody waiting
}
