#include "support/gpu/muted_gpu.h"

static MutedGpu* current;

namespace {

struct BlindSightTest : GpuSightTest {
    void Begin() override { begun = current->shown; }
    void End() override {}
    int Poll(bool* seen) override {
        *seen = false;
        return current->shown - begun > current->framesLate ? GPU_OK : GPU_NOT_YET;
    }
    int begun = 0;
};

class MutedDevice : public GpuDevice {
public:
    explicit MutedDevice(std::shared_ptr<GpuDevice> device) : real(std::move(device)) {}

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

    // Passed on
    int TestCooperativeLevel() override { return real->TestCooperativeLevel(); }
    int Reset(const GpuPresentation& p) override { return real->Reset(p); }
    int64_t GetAvailableTextureMem() override { return real->GetAvailableTextureMem(); }
    int CreateTexture(const GpuTextureInfo& i, GpuTextureRef* o) override { return real->CreateTexture(i, o); }
    int CreateVertexBuffer(int b, uint32_t u, GpuBufferRef* o) override { return real->CreateVertexBuffer(b, u, o); }
    int CreateIndexBuffer(int b, uint32_t u, GpuBufferRef* o) override { return real->CreateIndexBuffer(b, u, o); }
    int CreateVertexDeclaration(std::vector<GpuElement> e, GpuVertexDeclarationRef* o) override {
        return real->CreateVertexDeclaration(std::move(e), o);
    }
    int CreateFence(GpuFenceRef* o) override { return real->CreateFence(o); }
    int CreateSightTest(GpuSightTestRef* o) override {
        if (current->framesLate >= 0) *o = std::make_shared<BlindSightTest>();
        return *o ? GPU_OK : GPU_FAILED;
    }
    int WriteSurface(const GpuSurface& s, const GpuPixels& p) override { return real->WriteSurface(s, p); }
    int ReadSurface(const GpuSurface& s, GpuPixels* o) override { return real->ReadSurface(s, o); }
    int FilterLevels(const GpuTextureRef& t, const GpuPixels* first) override { return real->FilterLevels(t, first); }
    int BeginScene() override { return real->BeginScene(); }
    int EndScene() override { return real->EndScene(); }
    void StartDrawing() override { real->StartDrawing(); }
    int SetGammaRamp(const uint16_t ramp[3][256]) override { return real->SetGammaRamp(ramp); }
    GpuSurface GetBackBuffer() override { return real->GetBackBuffer(); }
    GpuSurface GetRenderTarget() override { return real->GetRenderTarget(); }
    int SetRenderTarget(const GpuSurface& s) override {
        current->targets += s != real->GetRenderTarget();
        return real->SetRenderTarget(s);
    }
    GpuSurface GetDepthStencilSurface() override { return real->GetDepthStencilSurface(); }
    int SetDepthStencilSurface(const GpuSurface& s) override { return real->SetDepthStencilSurface(s); }
    int GetViewport(GpuViewport* o) override { return real->GetViewport(o); }
    int SetViewport(const GpuViewport& v) override { return real->SetViewport(v); }
    void SetScissorRect(const GpuRect* r) override { real->SetScissorRect(r); }
    void SetRenderState(uint32_t s, uint32_t v) override { real->SetRenderState(s, v); }
    void SetTextureStageState(int i, uint32_t s, uint32_t v) override { real->SetTextureStageState(i, s, v); }
    void SetSamplerState(int i, uint32_t s, uint32_t v) override { real->SetSamplerState(i, s, v); }
    void SetTexture(int i, const GpuTextureRef& t) override { real->SetTexture(i, t); }
    void SetTransform(uint32_t t, const Mat4& m) override { real->SetTransform(t, m); }
    Mat4 GetTransform(uint32_t t) override { return real->GetTransform(t); }
    void SetMaterial(const GpuMaterial& m) override { real->SetMaterial(m); }
    void SetLight(int i, const GpuLight& l) override { real->SetLight(i, l); }
    void LightEnable(int i, bool on) override { real->LightEnable(i, on); }
    void SetSoftwareVertexProcessing(bool on) override { real->SetSoftwareVertexProcessing(on); }
    int ValidateDevice(int* passes) override { return real->ValidateDevice(passes); }
    int CreateShader(GpuShaderKind k, std::string_view t, GpuShaderRef* o, std::string* e) override {
        return real->CreateShader(k, t, o, e);
    }
    void SetVertexShader(const GpuShaderRef& s) override { real->SetVertexShader(s); }
    void SetPixelShader(const GpuShaderRef& s) override { real->SetPixelShader(s); }
    void SetVertexShaderConstantF(int f, const float* v, int c) override { real->SetVertexShaderConstantF(f, v, c); }
    void SetPixelShaderConstantF(int f, const float* v, int c) override { real->SetPixelShaderConstantF(f, v, c); }
    int CreateProgram(std::string_view v, std::string_view p, GpuProgramRef* o, std::string* e) override {
        return real->CreateProgram(v, p, o, e);
    }
    void SetProgram(const GpuProgramRef& p) override { real->SetProgram(p); }
    void SetFVF(uint32_t f) override { real->SetFVF(f); }
    void SetVertexDeclaration(const GpuVertexDeclarationRef& d) override { real->SetVertexDeclaration(d); }
    void SetStreamSource(const GpuBufferRef& b, int o, int s) override { real->SetStreamSource(b, o, s); }
    void SetIndices(const GpuBufferRef& b) override { real->SetIndices(b); }

private:
    std::shared_ptr<GpuDevice> real;
};

class MutedAdapters : public Gpu {
public:
    explicit MutedAdapters(std::unique_ptr<Gpu> adapters) : real(std::move(adapters)) {}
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
    int CreateDevice(int a, bool s, const GpuPresentation& p, std::shared_ptr<GpuDevice>* out) override {
        std::shared_ptr<GpuDevice> device;
        int result = real->CreateDevice(a, s, p, &device);
        *out = device ? std::make_shared<MutedDevice>(std::move(device)) : nullptr;
        return result;
    }

private:
    std::unique_ptr<Gpu> real;
};

}   // namespace

MutedGpu::MutedGpu() {
    current = this;
    gpu_SetOpener([] {
        gpu_SetOpener({});   // the real one, once
        auto adapters = std::make_unique<MutedAdapters>(gpu_Open());
        return adapters;
    });
}
MutedGpu::~MutedGpu() { gpu_SetOpener({}); }
