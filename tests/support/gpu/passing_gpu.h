// The machine's own device, every call passed on to it: a test's device derives from it and changes a few.
#pragma once
#include "platform/gpu/gpu.h"

// Keeps no state of its own, so getters such as GetRenderTarget and GetTransform tell what has
// reached the real device; an override that swallows a setter leaves its getter with the old
// value. Calls that the real device makes on itself do not come back to the overrides of a derived
// class.
class PassingDevice : public GpuDevice {
public:
    // Takes a share in the device, which therefore lives at least as long as this wrapper. It must
    // not be null, since the calls below use it unchecked.
    explicit PassingDevice(std::shared_ptr<GpuDevice> device) : real(std::move(device)) {}
    int TestCooperativeLevel() override { return real->TestCooperativeLevel(); }
    // Resets the real device alone: a derived class with counters or references of its own has to
    // override this to clear them.
    int Reset(const GpuPresentation& p) override { return real->Reset(p); }
    int64_t GetAvailableTextureMem() override { return real->GetAvailableTextureMem(); }
    int CreateTexture(const GpuTextureInfo& i, GpuTextureRef* o) override { return real->CreateTexture(i, o); }
    // The buffer comes from the real device unwrapped, so its Lock and Unlock do not pass through
    // this class. A derived class that wants to see them must step in here, when the buffer is
    // made.
    int CreateVertexBuffer(int b, uint32_t u, GpuBufferRef* o) override { return real->CreateVertexBuffer(b, u, o); }
    int CreateIndexBuffer(int b, uint32_t u, GpuBufferRef* o) override { return real->CreateIndexBuffer(b, u, o); }
    // Taken by value and moved on, so the elements are not copied again.
    int CreateVertexDeclaration(std::vector<GpuElement> e, GpuVertexDeclarationRef* o) override {
        return real->CreateVertexDeclaration(std::move(e), o);
    }
    int CreateFence(GpuFenceRef* o) override { return real->CreateFence(o); }
    // A derived class can replace the tests themselves here, as MutedDevice does with ones that
    // see nothing.
    int CreateSightTest(GpuSightTestRef* o) override { return real->CreateSightTest(o); }
    int WriteSurface(const GpuSurface& s, const GpuPixels& p) override { return real->WriteSurface(s, p); }
    int ReadSurface(const GpuSurface& s, GpuPixels* o) override { return real->ReadSurface(s, o); }
    int FilterLevels(const GpuTextureRef& t, const GpuPixels* first) override { return real->FilterLevels(t, first); }
    int BeginScene() override { return real->BeginScene(); }
    int EndScene() override { return real->EndScene(); }
    void StartDrawing() override { real->StartDrawing(); }
    int SetGammaRamp(const uint16_t ramp[3][256]) override { return real->SetGammaRamp(ramp); }
    GpuSurface GetBackBuffer() override { return real->GetBackBuffer(); }
    GpuSurface GetRenderTarget() override { return real->GetRenderTarget(); }
    // An override can ask GetRenderTarget first to learn whether the target really changes; after
    // a successful call the old one can no longer be asked for.
    int SetRenderTarget(const GpuSurface& s) override { return real->SetRenderTarget(s); }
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
    // Judges the states that were passed on, so a derived class that holds some back gets an
    // answer for the older ones.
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
    // Present, StretchRect, Clear and the four draws are what an override can drop to keep the
    // picture from changing, while resources and states still reach the real device.
    int Present(const GpuRect* r, Window* w) override { return real->Present(r, w); }
    int StretchRect(const GpuSurface& f, const GpuRect* a, const GpuSurface& t, const GpuRect* b, uint32_t m) override {
        return real->StretchRect(f, a, t, b, m);
    }
    int Clear(const GpuRect* r, uint32_t f, uint32_t c, float z, uint32_t s) override {
        return real->Clear(r, f, c, z, s);
    }
    int DrawPrimitive(uint32_t t, int f, int n) override { return real->DrawPrimitive(t, f, n); }
    int DrawIndexedPrimitive(uint32_t t, int b, int m, int v, int f, int n) override {
        return real->DrawIndexedPrimitive(t, b, m, v, f, n);
    }
    int DrawPrimitiveUP(uint32_t t, int n, const void* v, int s) override { return real->DrawPrimitiveUP(t, n, v, s); }
    int DrawIndexedPrimitiveUP(uint32_t t, int m, int v, int n, const uint16_t* i, const void* d, int s) override {
        return real->DrawIndexedPrimitiveUP(t, m, v, n, i, d, s);
    }

protected:
    // Protected, so that an override can do its own part and then hand the call on, or leave it
    // out.
    std::shared_ptr<GpuDevice> real;
};

using DeviceMaker = std::function<std::shared_ptr<GpuDevice>(std::shared_ptr<GpuDevice>)>;

// From here on gpu_Open gives the machine's adapters with the devices that `make` makes of theirs, until gpu_SetOpener.
void gpu_PutBefore(const DeviceMaker& make);
