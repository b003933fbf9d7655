/*
 * Puts a device over the real one that answers GPU_OK to drawing, clearing, copying and showing
 * without doing them. The device and its sight tests reach the counters through `current`, which
 * the MutedGpu constructor sets before it installs the opener. Present moves the frame count that
 * the sight tests wait on.
 */
#include "support/gpu/muted_gpu.h"
#include "support/gpu/passing_gpu.h"

static MutedGpu* current;

namespace {

struct BlindSightTest : GpuSightTest {
    void Begin() override { begun = current->shown; }
    void End() override {}
    int Poll(bool* seen) override {
        *seen = false;
        // With framesLate 1 and a start at frame 5, the answer comes at frame 7.
        return current->shown - begun > current->framesLate ? GPU_OK : GPU_NOT_YET;
    }
    int begun = 0;
};

class MutedDevice : public PassingDevice {
public:
    using PassingDevice::PassingDevice;

    // Left out
    int StretchRect(const GpuSurface&, const GpuRect*, const GpuSurface&, const GpuRect*, uint32_t) override {
        return GPU_OK;
    }
    int Present(const GpuRect*, Window*) override {
        ++current->shown;
        return GPU_OK;
    }
    int Clear(const GpuRect*, uint32_t, uint32_t, float, uint32_t) override { return GPU_OK; }
    int DrawPrimitive(uint32_t, int, int) override { return GPU_OK; }
    int DrawIndexedPrimitive(uint32_t, int, int, int, int, int) override { return GPU_OK; }
    int DrawPrimitiveUP(uint32_t, int, const void*, int) override { return GPU_OK; }
    int DrawIndexedPrimitiveUP(uint32_t, int, int, int, const uint16_t*, const void*, int) override { return GPU_OK; }
    int CreateSightTest(GpuSightTestRef* o) override {
        if (current->framesLate >= 0) *o = std::make_shared<BlindSightTest>();
        return *o ? GPU_OK : GPU_FAILED;
    }

    // Counted
    int SetRenderTarget(const GpuSurface& s) override {
        // Compared before the call is passed on, since afterwards the real device holds the new
        // target.
        current->targets += s != real->GetRenderTarget();
        return real->SetRenderTarget(s);
    }
};

}   // namespace

MutedGpu::MutedGpu() {
    current = this;
    gpu_PutBefore([](auto device) { return std::make_shared<MutedDevice>(std::move(device)); });
}
MutedGpu::~MutedGpu() { gpu_SetOpener({}); }
