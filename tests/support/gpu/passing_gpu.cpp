/*
 * Puts a test's device between the program and the OpenGL one. gpu_PutBefore installs an opener
 * that wraps the adapters of gl_Open in PassingAdapters. Questions about adapters go straight
 * through, and just CreateDevice steps in, handing the real device to the maker.
 */
#include "support/gpu/passing_gpu.h"
#include "platform/gpu/gl/window/glcontext.h"

namespace {

class PassingAdapters : public Gpu {
public:
    PassingAdapters(std::unique_ptr<Gpu> adapters, DeviceMaker maker)
        : real(std::move(adapters)), make(std::move(maker)) {}
    int GetAdapterCount() override { return real->GetAdapterCount(); }
    bool GetAdapterIdentifier(int a, GpuAdapterIdentity* o) override { return real->GetAdapterIdentifier(a, o); }
    bool GetDeviceCaps(int a, GpuCaps* o) override { return real->GetDeviceCaps(a, o); }
    std::vector<GpuDisplayMode> EnumAdapterModes(int a, uint32_t f) override { return real->EnumAdapterModes(a, f); }
    int GetDesktopDepth() override { return real->GetDesktopDepth(); }
    int GetVideoMemoryMB(int a) override { return real->GetVideoMemoryMB(a); }
    int CheckDeviceType(int a, uint32_t d, uint32_t b, bool w) override { return real->CheckDeviceType(a, d, b, w); }
    int CheckDeviceFormat(int a, uint32_t d, uint32_t u, GpuTextureKind k, uint32_t f) override {
        return real->CheckDeviceFormat(a, d, u, k, f);
    }
    int CheckDepthStencilMatch(int a, uint32_t d, uint32_t t, uint32_t z) override {
        return real->CheckDepthStencilMatch(a, d, t, z);
    }
    int CheckDeviceMultiSampleType(int a, uint32_t f, bool w, int s, int* q) override {
        return real->CheckDeviceMultiSampleType(a, f, w, s, q);
    }
    // The maker is called only if the real adapters gave a device; otherwise out becomes null. The
    // result is the real adapters' own, whatever the maker returns.
    int CreateDevice(int a, bool s, const GpuPresentation& p, std::shared_ptr<GpuDevice>* out) override {
        std::shared_ptr<GpuDevice> device;
        int result = real->CreateDevice(a, s, p, &device);
        *out = device ? make(std::move(device)) : nullptr;
        return result;
    }

private:
    std::unique_ptr<Gpu> real;
    DeviceMaker make;
};

}   // namespace

void gpu_PutBefore(const DeviceMaker& make) {
    // The opener holds its own copy of the maker, as it may run long after the caller's has gone.
    gpu_SetOpener([make] { return std::make_unique<PassingAdapters>(gl_Open(), make); });
}
