// A graphics device that draws nothing and remembers everything, for tests that count state changes, feign old
// adapters or lose the device. While a GpuRecorder lives, gpu_Open gives its adapters:
//
//     GpuRecorder gpu;
//     gpu.caps.tableFog = false;
//     gpu.validate = [&] { return gpu.states.stage[0][TSS_COLOROP] != TOP_MODULATE2X; };
//     ... start the code under test, draw ...
//     EXPECT_EQ(gpu.Count("SetRenderState", {RS_ZFUNC, CMP_ALWAYS}), 1);
//
// The code under test lets go of the device before the recorder ends.
// Textures and buffers hold real memory: what is written can be read back.
#pragma once
#include "platform/gpu/gpu_states.h"
#include <initializer_list>

struct GpuCall {
    std::string name;            // of the GpuDevice operation
    std::vector<int64_t> args;   // its numbers, in their order; references count as 0 or 1
};

struct GpuDraw {
    uint32_t type = 0;
    int count = 0;   // primitives
    uint32_t fvf = 0;
    int stride = 0;
    Bytes vertices;   // as they were at the draw, from the first one that it uses
    std::vector<uint16_t> indices;
};

class GpuRecorder {
public:
    GpuRecorder();   // one adapter that can do everything
    ~GpuRecorder();
    GpuRecorder(const GpuRecorder&) = delete;

    // Answers
    std::vector<GpuAdapterIdentity> adapters;
    GpuCaps caps;
    std::vector<GpuDisplayMode> modes;
    int desktopDepth = 32;
    int videoMemoryMB = 512;
    int64_t textureMemory = 512ll << 20;
    std::function<bool(uint32_t display, uint32_t backBuffer, bool windowed)> deviceType;   // empty: yes
    std::function<bool(uint32_t display, uint32_t usage, uint32_t format)> deviceFormat;
    std::function<bool(uint32_t display, uint32_t target, uint32_t depth)> depthMatch;
    std::function<bool(const GpuPresentation&)> canPresent;   // CreateDevice; empty: yes
    std::function<int(int samples)> qualityLevels;            // 0: not available; empty: 2 and 4 samples
    std::function<bool()> validate;                           // ValidateDevice, by `states`
    int passes = 1;
    int health = GPU_OK;                  // a successful Reset makes it GPU_OK
    std::map<std::string, int> results;   // results["CreateTexture"] = GPU_FAILED, until erased

    // Records
    std::vector<GpuCall> calls;
    std::vector<GpuDraw> draws;
    GpuStates states;
    GpuPresentation presentation;   // of the last creation or reset
    uint16_t gamma[3][256] = {};
    bool hasDevice = false;
    int leftAtReset = 0;   // targets and buffers that callers had not released

    int Count(std::string_view name) const;
    int Count(std::string_view name, std::initializer_list<int64_t> firstArgs) const;
    void Forget() {
        calls.clear();
        draws.clear();
    }   // the calls, not the states

    int Note(std::string_view name, std::initializer_list<int64_t> args);   // for the device: its result
    std::shared_ptr<int> volatileResources = std::make_shared<int>(0);
};
