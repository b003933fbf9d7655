#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/device/records.h"
#include <algorithm>

namespace {

using Guid = GpuAdapterIdentity::Guid;

enum GhwVendor : uint32_t {
    VENDOR_10DE = 0x10DE,
    VENDOR_121A = 0x121A,
    VENDOR_1002 = 0x1002,
    VENDOR_8086 = 0x8086,
    VENDOR_1142 = 0x1142,
    VENDOR_10D9 = 0x10D9,
};

// What the log calls a vendor.
constexpr struct {
    uint32_t id;
    const char* line;
} VENDOR_LINES[] = {
    {VENDOR_10DE, "VENDOR_NVIDIA\n"}, {VENDOR_121A, "VENDOR_3DFX\n"}, {VENDOR_1002, "VENDOR_ATI\n"},
    {VENDOR_8086, "VENDOR_INTEL\n"},  {0x102B, "VENDOR_MATROX\n"},    {0x104C, "VENDOR_DIAMOND\n"},
    {0x1163, "VENDOR_DIAMOND\n"},     {0x105D, "VENDOR_NUMBER9\n"},   {0x110B, "VENDOR_LEADTEK\n"},
    {0x003D, "VENDOR_REAL3D\n"},
};

constexpr GhwForcedMatch FORCED_ATI_2[] = {{1, 0, 0x80600, 0x3011}, {1, 0, 0x80650, 0x3011}, {1, 0, 0x600, 0x3011},
                                           {1, 0, 0x650, 0x3011},   {1, 0, 0x601, 0x3011},   {1, 0, 0x651, 0x3011}};
constexpr GhwForcedMatch FORCED_ATI_1[] = {{0, 0, 0x251, 0x8}, {0, 0, 0x231, 0x8}};
constexpr GhwForcedMatch FORCED_3DFX[] = {{0, 0, 0x631, 0x30}};
constexpr GhwForcedMatch FORCED_3DFX_X[] = {{0, 0, 0x631, 0x30}, {1, 1, 0x600, 0x321000}, {1, 1, 0x650, 0x321000}};
constexpr GhwForcedMatch FORCED_3DFX_1[] = {{0, 0, 0x631, 0x30}};

// Boards whose driver has another name than the chip's.
constexpr Guid GUID_RELABELLED = {0xD7B70EE0, 0x4340, 0x11CF, {0x7D, 0x63, 0x01, 0x20, 0xA5, 0xC2, 0xC9, 0x35}};
constexpr Guid GUID_0020 = {0xD7B71E3E, 0x4360, 0x11CF, {0xDD, 0x73, 0x51, 0x25, 0xA6, 0xC2, 0xC9, 0x35}};
constexpr Guid GUID_0028 = {0xD7B71E3E, 0x4368, 0x11CF, {0xB0, 0x72, 0x03, 0x6A, 0xB5, 0xC2, 0xC9, 0x35}};
constexpr Guid GUID_0100 = {0xD7B71E3E, 0x4240, 0x11CF, {0x1F, 0x77, 0x20, 0x70, 0xBF, 0xC2, 0xCD, 0x35}};
constexpr Guid GUIDS_3DFX_X[] = {{0xD7B71CFA, 0x4342, 0x11CF, {0x7D, 0x63, 0x01, 0x20, 0xA7, 0xC2, 0xC9, 0x35}},
                                 {0xD7B71CFA, 0x4342, 0x11CF, {0xCF, 0x67, 0x01, 0x20, 0xA6, 0xC2, 0xC9, 0x35}},
                                 {0xD7B71CFA, 0x4342, 0x11CF, {0x7D, 0x63, 0x01, 0x20, 0xA5, 0xC2, 0xC9, 0x35}},
                                 {0xD7B71CFA, 0x4342, 0x11CF, {0xEE, 0x62, 0x01, 0x20, 0xA6, 0xC2, 0xC9, 0x35}}};

bool OneOf(uint32_t id, std::initializer_list<uint32_t> ids) {
    return std::find(ids.begin(), ids.end(), id) != ids.end();
}

void Detect10DE(const GpuAdapterIdentity& a, GhwWorkarounds* q) {
    int build = a.driverVersion[3];
    if (build < 650) {
        q->multilight = true;
        Ghw::Log("Multilight workaround enabled\n");
    }
    if (build >= 4000 && build <= 4299) {
        q->multipass = true;
        Ghw::Log("Multipass workaround enabled\n");
    }
    uint32_t id = a.deviceId;
    if (id == 0x20 && a.guid == GUID_0020) q->textureSizeCap = 256;
    if (id == 0x28 && a.guid == GUID_0028) q->bias[0] = q->bias[1] = 0;
    if (OneOf(id, {0x100, 0x101, 0x103})) {
        q->coarseDxt1 = q->textureSize = true;
        q->formatTable = 1;
        if (a.guid == GUID_0100) {
            q->textureSizeCap = 256;
            Ghw::Log("Texsize workaround enabled\n");
        }
    }
    if (OneOf(id, {0x110, 0x111, 0x113})) {
        Ghw::Log("StaticVB workaround enabled\n");
        q->coarseDxt1 = q->noStaticBuffers = true;
    }
    if (id >= 0x150 && id <= 0x153) {
        q->formatTable = 2;
        q->coarseDxt1 = true;
    }
    if (id == 0x200) {
        q->coarseDxt1 = true;
        q->formatTable = 3;
    }
    if (id >= 0x250 && id <= 0x25F) q->adapterA = q->coarseDxt1 = true;
    if (id >= 0x300) q->adapterB = true;
}

void Detect121A(uint32_t id, const Guid& guid, GhwWorkarounds* q) {
    q->textureSizeCap = 256;
    q->resendEachFrame = true;
    if (OneOf(id, {1, 2, 3, 5})) q->singleStage = q->threeStageFirst = true;
    if (id == 2) {
        bool x = std::find(std::begin(GUIDS_3DFX_X), std::end(GUIDS_3DFX_X), guid) != std::end(GUIDS_3DFX_X);
        if (x)
            q->forced = FORCED_3DFX_X;
        else
            q->forced = FORCED_3DFX;
    }
    if (id == 5) {
        Ghw::Log("VOODOO3\n");
        q->noCurrentArgument = true;
        q->forced = FORCED_3DFX_1;
    }
}

void Detect1002(uint32_t id, GhwWorkarounds* q) {
    if (id == 0x4742) {
        q->forced = FORCED_ATI_2;
        q->singleStage = true;
    }
    if (OneOf(id, {0x4C42, 0x4C49, 0x4C4D, 0x4C50, 0x4C52})) {
        Ghw::Log("Tristrip workaround enabled\n");
        q->forced = FORCED_ATI_1;
        q->tristrip = true;
    }
    if (OneOf(id, {0x514C, 0x514E, 0x514F})) q->adapterC = true;
}

}   // namespace

int Ghw::DetectHardware() {
    device.textureMemory = device.device->GetAvailableTextureMem();
    LogF("Approx Tex Mem: %5.1fMb\n", static_cast<double>(device.textureMemory) / 1048576);
    GhwWorkarounds& q = device.quirks = {};
    auto has = [](uint32_t format) {
        return device.adapters->CheckDeviceFormat(device.adapter, device.displayFormat, 0, GpuTextureKind::Plain,
                                                  format) == GPU_OK;
    };
    q.dxt1 = has(FMT_DXT1), q.dxt3 = has(FMT_DXT3), q.dxt5 = has(FMT_DXT5);
    q.bias[0] = q.bias[1] = 0.1f;

    GpuAdapterIdentity a;
    if (!device.adapters->GetAdapterIdentifier(device.adapter, &a)) return -1;
    q.whql = a.whql;
    // The processor unpacks a block for each texel that it reads: plain textures draw faster, and load faster.
    if (IsSoftware(a.description)) q.dxt1 = q.dxt3 = q.dxt5 = false;
    device.guid = a.guid;
    uint32_t vendor = a.vendorId, id = a.deviceId;
    if (a.guid == GUID_RELABELLED) vendor = VENDOR_121A, id = 2;
    for (auto& v : VENDOR_LINES)
        if (v.id == vendor) Log(v.line);
    switch (vendor) {
    case VENDOR_10DE:
        Detect10DE(a, &q);
        break;
    case VENDOR_121A:
        Detect121A(id, a.guid, &q);
        break;
    case VENDOR_1002:
        Detect1002(id, &q);
        break;
    case VENDOR_8086:
        q.noCurrentArgument = OneOf(id, {0x7121, 0x7125}) || (id == 0x7800 && a.subsystemId != 0x1001092);
        break;
    case VENDOR_1142:
    case VENDOR_10D9:
        q.singleStage = true;
        break;
    }
    return 0;
}

int64_t Ghw::QueryDisplayDevice(int adapter) {
    if (!device.adapters || adapter < 0 || adapter >= device.adapterCount) return -1;
    int megabytes = device.adapters->GetVideoMemoryMB(adapter);
    return megabytes < 0 ? -1 : int64_t{megabytes} << 20;
}

bool Ghw::softwarePassesAsCard = false;

bool Ghw::IsSoftware(std::string_view adapterName) {
    if (softwarePassesAsCard) return false;
    return adapterName.find("llvmpipe") != adapterName.npos || adapterName.find("softpipe") != adapterName.npos;
}

bool Ghw::IsSoftware() {
    const char* name = GetAdapterName(device.adapter);
    return name && IsSoftware(name);
}

bool Ghw::HasDXT1() { return device.quirks.dxt1; }
bool Ghw::HasDXT3() { return device.quirks.dxt3; }
bool Ghw::HasDXT5() { return device.quirks.dxt5; }
