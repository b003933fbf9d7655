/*
 * Turns a requested display mode into the description a device is made from. ChooseMode walks the
 * colour and depth combinations of the wanted class, then of the lower ones, and keeps the first
 * that the adapter accepts. It then lists the anti-aliasing modes for that back buffer and sets
 * the presentation interval. The anisotropy limit, the anti-aliasing tables and the antialias flag
 * stay behind in the shared device record.
 */
#include "gfx/ghw/device/modes.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"

// Accepts a class number or a bit depth, so 16 equals 1 and 32 equals 3. Zero means unknown:
// ClassName indexes its first name with it, CombinationsOf returns no rows and ChooseMode refuses
// the request.
static int KnownClass(int depthClass) {
    switch (depthClass) {
    case 1:
    case 16:
        return CLASS_C16_D16;
    case 2:
        return CLASS_C16_D32;
    case 3:
    case 32:
        return CLASS_C32_D32;
    }
    return 0;
}

const char* Ghw::ClassName(int depthClass) {
    static constexpr const char* NAMES[] = {"<Unknown>", "c16_d16", "c16_d32", "c32_d32"};
    return NAMES[KnownClass(depthClass)];
}

static const char* FormatName(uint32_t format) {
    switch (format) {
    case FMT_A8R8G8B8:
        return "A8R8G8B8";
    case FMT_X8R8G8B8:
        return "X8R8G8B8";
    case FMT_R5G6B5:
        return "R5G6B5";
    case FMT_X1R5G5B5:
        return "X1R5G5B5";
    case FMT_A1R5G5B5:
        return "A1R5G5B5";
    case FMT_X4R4G4B4:
        return "X4R4G4B4";
    case FMT_A4R4G4B4:
        return "A4R4G4B4";
    case FMT_D32:
        return "D32";
    case FMT_D15S1:
        return "D15S1";
    case FMT_D24S8:
        return "D24S8";
    case FMT_D24X8:
        return "D24X8";
    case FMT_D24X4S4:
        return "D24X4S4";
    case FMT_D16:
        return "D16";
    }
    return "?";
}

// The order of the rows is the order of preference, since FindCombination stops at the first that
// works. Within a colour format the depth formats with the most stencil bits come first, except
// that D15S1 ends the lists it is in.
std::vector<GhwCombination> Ghw::CombinationsOf(int depthClass) {
    struct Depth {
        GpuFormat format;
        int stencilBits;
    };
    std::vector<GhwCombination> rows;
    // Adds two rows for each depth format: one with equal display and back buffer formats, which a
    // window can use, and one whose back buffer has alpha, for full screen only. Class 3 thus gets
    // 6 x 2 = 12 rows, beginning with plain X8R8G8B8 and D24S8.
    auto addWithAlpha = [&](GpuFormat plain, GpuFormat withAlpha, const std::vector<Depth>& depths, bool plainFirst) {
        for (Depth d : depths) {
            GhwCombination window{plain, plain, d.format, d.stencilBits, true};
            GhwCombination fullScreen{plain, withAlpha, d.format, d.stencilBits, false};
            rows.push_back(plainFirst ? window : fullScreen);
            rows.push_back(plainFirst ? fullScreen : window);
        }
    };
    int known = KnownClass(depthClass);
    if (known == CLASS_C32_D32) {
        addWithAlpha(FMT_X8R8G8B8, FMT_A8R8G8B8,
                     {{FMT_D24S8, 8}, {FMT_D24X4S4, 4}, {FMT_D32, 0}, {FMT_D24X8, 0}, {FMT_D16, 0}, {FMT_D15S1, 1}},
                     true);
    } else if (known) {
        std::vector<Depth> depths = {{FMT_D16, 0}, {FMT_D15S1, 1}};
        if (known == CLASS_C16_D32) depths = {{FMT_D24S8, 8}, {FMT_D24X4S4, 4}, {FMT_D32, 0}, {FMT_D24X8, 0}};
        // R5G6B5 has no variant with alpha, so it adds one row per depth format. Class 1 comes to
        // 2 + 4 + 4 = 10 rows.
        for (Depth d : depths) rows.push_back({FMT_R5G6B5, FMT_R5G6B5, d.format, d.stencilBits, true});
        addWithAlpha(FMT_X1R5G5B5, FMT_A1R5G5B5, depths, false);
        addWithAlpha(FMT_X4R4G4B4, FMT_A4R4G4B4, depths, false);
    }
    return rows;
}

bool Ghw::TestCombination(int adapter, const GhwCombination& c, bool windowed) {
    LogF("Testing display format:   %s  %s  %s\n", FormatName(c.display), FormatName(c.backBuffer),
         FormatName(c.depth));
    Gpu& gpu = *device.adapters;
    // Asks in turn whether the colour pair can be displayed, whether the depth format exists in
    // that display mode, and whether the two work together. The first refusal ends the test.
    return gpu.CheckDeviceType(adapter, c.display, c.backBuffer, windowed) == GPU_OK &&
           gpu.CheckDeviceFormat(adapter, c.display, USAGE_DEPTHSTENCIL, GpuTextureKind::Plain, c.depth) == GPU_OK &&
           gpu.CheckDepthStencilMatch(adapter, c.display, c.backBuffer, c.depth) == GPU_OK;
}

// Refills the tables from the start, so a mode number is valid only for the adapter, format and
// window setting of the latest call.
int Ghw::CheckAAModes(int adapter, uint32_t format, bool windowed) {
    device.aaModes = 0;
    if (!device.adapters) {
        Log("m_pD3D not yet created in CheckAAModes\n");
        return 0;
    }
    auto add = [](int samples, int quality) {
        device.aaSamples[device.aaModes] = static_cast<uint32_t>(samples);
        device.aaQuality[device.aaModes++] = static_cast<uint32_t>(quality);
    };
    auto test = [&](int samples, int* levels) {
        int result = device.adapters->CheckDeviceMultiSampleType(adapter, format, windowed, samples, levels);
        // "Not available" is an ordinary no; other failures are logged, but count as a no as well.
        if (result != GPU_OK && result != GPU_NOT_AVAILABLE) Log("Error checking AA modes.\n");
        return result == GPU_OK;
    };
    for (int samples : {2, 3, 4})
        if (test(samples, nullptr)) add(samples, 0);
    // The driver's own quality levels are listed only when none of 2, 3 or 4 samples is supported.
    // Three levels then give entries with 0 samples and qualities 0, 1 and 2.
    if (device.aaModes > 0) return device.aaModes;
    int levels = 0;
    if (test(1, &levels))
        for (int q = 0; q < levels && q < MAX_AA_MODES; ++q) add(0, q);
    return device.aaModes;
}

// Falls back to lower classes: a request for 32 tries classes 3, 2 and 1, a request for 16 only
// class 1. Full screen may use rows of both kinds. On failure *found is left as it was.
static bool FindCombination(const GhwModeRequest& request, GhwCombination* found) {
    for (int depthClass = KnownClass(request.depthClass); depthClass >= CLASS_C16_D16; --depthClass)
        for (const GhwCombination& row : Ghw::CombinationsOf(depthClass)) {
            if ((request.windowed && !row.windowed) || !Ghw::TestCombination(request.adapter, row, request.windowed))
                continue;
            *found = row;
            Ghw::Log("Found valid display combination\n");
            return true;
        }
    Ghw::Log("Unable to find any valid display combinations\n");
    return false;
}

int Ghw::ChooseMode(const GhwModeRequest& request, GpuPresentation* p, GhwCombination* found) {
    if (!KnownClass(request.depthClass)) return GHW_BAD_ARGUMENT;
    GpuCaps caps;
    if (!device.adapters->GetDeviceCaps(request.adapter, &caps)) return GHW_FAILED;
    device.maxAnisotropy = caps.maxAnisotropy;
    // Without hardware transform, full screen is limited to a width of 1024; windows are exempt.
    if (!caps.hardwareTransform && !request.windowed && request.width > 1024) return GHW_FAILED;
    if (!FindCombination(request, found)) return GHW_FAILED;

    *p = {};
    p->width = request.width;
    p->height = request.height;
    p->format = found->backBuffer;
    p->depthFormat = found->depth;
    p->windowed = request.windowed;

    int modes = CheckAAModes(request.adapter, found->backBuffer, request.windowed);
    // Mode numbers start at 1. With 2 and 4 samples found, aa 2 reads index 1 and gets 4 samples;
    // 0 or a number beyond the list turns smoothing off without failing.
    device.antialias = request.aa >= 1 && request.aa <= modes;
    if (device.antialias) {
        uint32_t samples = device.aaSamples[request.aa - 1], quality = device.aaQuality[request.aa - 1];
        if (samples)
            LogF("Selected AA: %ux maskable\n", samples);
        else
            LogF("Selected AA: q%u non-maskable\n", quality);
        // The 0 that marks a quality mode in the table becomes 1 here, the sample type under which
        // CheckAAModes asked for the levels.
        p->samples = samples ? static_cast<int>(samples) : 1;
        p->quality = static_cast<int>(quality);
    }

    if (device.presentMode == 0) {
        p->verticalBlanks = request.vsync ? 1 : 0;   // of a window, too: more frames than the screen shows only heat
    } else if (!request.windowed) {
        // A nonzero presentMode overrides the vsync wish: mode 2 shows a frame at every second
        // blank, 60 / 2 = 30 a second. Values outside 1 to 4 give 0.
        p->verticalBlanks = device.presentMode >= 1 && device.presentMode <= 4 ? device.presentMode : 0;
        p->refreshRate = 60;
    }
    return 0;
}
