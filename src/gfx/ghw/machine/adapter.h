// Adapter quirks: what is known about adapters by name: workarounds, texture formats, and stage setups that must not be
// searched for.
// The tables speak of adapters of old; this machine's own identity matches none of them.
#pragma once
#include "platform/gpu/gpu.h"
#include <span>
#include <string_view>

struct GhwCaps;

// A stage setup that some adapter needs for a mode word, whatever it validates.
struct GhwForcedMatch {
    int32_t twoTextures;   // else one
    int32_t threeStages;
    int32_t mode;
    int32_t choice;   // the variant of each part of the setup, four bits each
};

// The game itself does not read `tristrip`, `bias` and `formatTable`.
struct GhwWorkarounds {
    bool whql = false;
    bool singleStage = false;         // texture operations count as unsupported
    bool threeStageFirst = false;     // the two-texture search tries its three-stage form first
    bool noCurrentArgument = false;   // "current" as first argument of stage 1 draws wrong
    bool tristrip = false;
    int textureSizeCap = 0;   // 0: none
    std::span<const GhwForcedMatch> forced;
    float bias[2] = {0, 0};
    bool textureSize = false;
    bool noStaticBuffers = false;   // static buffers are made as dynamic ones
    bool multilight = false;
    bool multipass = false;
    bool dxt1 = false, dxt3 = false, dxt5 = false;
    bool adapterA = false, adapterB = false, adapterC = false;
    bool resendEachFrame = false;   // the whole state cache at every scene start and present
    bool coarseDxt1 = false;        // DXT1 looks bad: fine textures stay DXT5
    int formatTable = 0;            // vendor texture formats 1 to 3; 0: none
};

namespace Ghw {

bool IsSoftware(std::string_view adapterName);   // draws on the processor
bool IsSoftware();                               // the adapter in use
extern bool softwarePassesAsCard;                // for tests of what only machines with a graphics card do
int DetectHardware();                            // at every device creation
int64_t QueryDisplayDevice(int adapter);         // video memory in bytes; 0 unknown, -1 failed
void LogDriverLevel(const GhwCaps& caps);
bool HasDXT1();
bool HasDXT3();
bool HasDXT5();

}   // namespace Ghw
