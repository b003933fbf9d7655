// The graphics layer on a recorded device: a test sets what the adapter can do, starts it, and looks at the calls.
#pragma once
#include "core/files/files.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "support/gpu/gpu_recorder.h"
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

struct GhwTest : testing::Test {
    GpuRecorder gpu;

    ~GhwTest() override {
        Ghw::Shutdown();
        Ghw::Close();
        Ghw::device = {};
        Ghw::state = {};
    }
    static Window* AnyWindow() {
        static int token;
        return reinterpret_cast<Window*>(&token);
    }
    int Start(bool windowed = true, int depthClass = 3, int aa = 0, int width = 640) {
        Ghw::Startup();
        int result = Ghw::Init(AnyWindow(), 0, width, width * 3 / 4, 1, windowed, depthClass, aa, false);
        gpu.Forget();
        return result;
    }
    // What "ghw.txt" has gained since the last call.
    std::string NewLog() {
        std::ifstream file("ghw.txt");
        std::stringstream text;
        text << file.rdbuf();
        std::string whole = text.str(), gained = whole.substr(std::min(whole.size(), logRead));
        logRead = whole.size();
        return gained;
    }
    static inline size_t logRead = 0;

    // An uncompressed 32-bit TGA with its first row at the top of the picture.
    static void WriteTga(const char* name, int width, int height, const std::vector<uint32_t>& pixels) {
        ByteWriter out;
        for (int b : {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0}) out.U8(static_cast<uint32_t>(b));
        out.U16(static_cast<uint32_t>(width)), out.U16(static_cast<uint32_t>(height)), out.U8(32), out.U8(8);
        for (int y = height; y-- > 0;)
            for (int x = 0; x < width; ++x) out.U32(pixels[static_cast<size_t>(y * width + x)]);
        file_Replace(name, out.Data());
    }
};
