#include "menu/cache/images.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/material/material.h"
#include "gfx/image/tiledimage.h"
#include "menu/cache/caches.h"
#include "menu/cache/formats.h"
#include "menu/web/client.h"
#include "platform/files/diskfile.h"
#include <algorithm>

static constexpr std::string_view PLACEHOLDER = "temp_art.png";

enum ImageSource { SOURCE_FILE, SOURCE_ADDRESS, SOURCE_PIXELS, SOURCE_COMBINED };

// Everything from which the device's objects can be made again, and those objects.
struct ImageEntry {
    ImageSource source = SOURCE_FILE;
    std::string name;   // of an address: its file in the web cache
    uint32_t draw_flags = 0;
    bool as_material = false;
    MenuSize size;
    int frame_height = 0;
    std::vector<uint32_t> pixels;                  // SOURCE_PIXELS
    int first = 0, second = 0, combine_code = 0;   // SOURCE_COMBINED
    MenuImage decoded;                             // SOURCE_FILE, once ImageCache_CopyRect has needed it

    GImage* image = nullptr;
    GTex2D* texture = nullptr;
    GMaterial* material = nullptr;
    bool failed = false;            // not tried again before the next flush
    bool download_failed = false;   // tried again at the next load
};

static struct {
    std::vector<ImageEntry> entries;
    int placeholder = 0;
} cache;

static ImageEntry* EntryOf(int handle) {
    bool valid = handle >= 1 && handle <= static_cast<int>(cache.entries.size());
    return valid ? &cache.entries[static_cast<size_t>(handle - 1)] : nullptr;
}

// A download that has not arrived owns nothing: the placeholder stands in for it.
static ImageEntry* ShownEntryOf(int handle) {
    ImageEntry* entry = EntryOf(handle);
    return entry && entry->source == SOURCE_ADDRESS ? EntryOf(cache.placeholder) : entry;
}

// Each set of draw flags, and each height of frames, costs a picture's pixels again, and a download can name thousands:
// when a picture has its most entries, the first stands in for further ones.
static int Find(const ImageEntry& wanted) {
    constexpr int MOST_ENTRIES_OF_A_PICTURE = 8;
    // An address becomes a file when it has arrived.
    auto kind = [](const ImageEntry& entry) { return entry.source == SOURCE_ADDRESS ? SOURCE_FILE : entry.source; };
    int first = 0, count = 0;
    for (int handle = 1; const ImageEntry* entry = EntryOf(handle); ++handle) {
        bool sameKind = kind(*entry) == kind(wanted) && entry->as_material == wanted.as_material;
        if (!sameKind || !name_Same(entry->name, wanted.name)) continue;
        if (entry->draw_flags == wanted.draw_flags && entry->frame_height == wanted.frame_height) return handle;
        if (count++ == 0) first = handle;
    }
    return count >= MOST_ENTRIES_OF_A_PICTURE ? first : 0;
}

static int Add(ImageEntry entry) {
    cache.entries.push_back(std::move(entry));
    return static_cast<int>(cache.entries.size());
}

// ---- The device's objects ----

static void MakeObjects(ImageEntry* entry, const uint32_t* pixels) {
    if (!Ghw::GetDevice()) return;
    const auto [width, height] = entry->size;
    const auto mode = static_cast<int>(entry->draw_flags | (entry->source == SOURCE_FILE ? DRAW_STANDARD : 0));
    if (entry->as_material) {
        // A texture's name is its identity, and one file can be in several entries.
        std::string name = text_Format("MENU:%td", entry - cache.entries.data());
        entry->texture = Ghw::CreateTexture(name, pixels, PIXELS_A8R8G8B8, width, height, TEX_ONE_LEVEL);
        if (entry->texture) entry->material = Ghw::CreateMaterial(entry->texture, mode);
    } else {
        bool hasFrames = entry->frame_height > 0 && entry->frame_height < height;
        entry->image = Ghw::CreateImage();
        Ghw::InitImageFrames(entry->image, pixels, width, height, hasFrames ? entry->frame_height : height, mode,
                             TEX_ONE_LEVEL);
    }
}

static void FreeObjects(ImageEntry* entry) {
    if (entry->image) Ghw::FreeImage(entry->image);
    if (entry->material) Ghw::FreeMaterial(entry->material);
    if (entry->texture) Ghw::FreeTexture(entry->texture);
    entry->image = nullptr;
    entry->material = nullptr;
    entry->texture = nullptr;
    entry->failed = false;
}

static bool Decode(std::string_view name, MenuImage* picture) {
    if (mnu_IsMissing("picture", name)) return false;
    if (mnu_LoadImage(picture, name) == 0 && picture->pixelCount > 0) return true;
    mnu_ReportMissing("picture", name);
    return false;
}

static void RemakeObjects(ImageEntry* entry) {
    MenuImage picture;
    if (entry->source == SOURCE_PIXELS) {
        MakeObjects(entry, entry->pixels.data());
    } else if (entry->source == SOURCE_COMBINED) {
        if (!ImageCache_Ensure(entry->first) || !ImageCache_Ensure(entry->second)) return;
        entry->material = Ghw::CreateMaterial2TC(EntryOf(entry->first)->texture, EntryOf(entry->second)->texture,
                                                 static_cast<int>(entry->draw_flags), entry->combine_code);
    } else if (Decode(entry->name, &picture)) {
        entry->size = {picture.width, picture.height};
        MakeObjects(entry, picture.pixels.get());
    }
}

bool ImageCache_Ensure(int handle) {
    ImageEntry* entry = ShownEntryOf(handle);
    if (!entry || entry->failed || !Ghw::GetDevice()) return false;
    if (!entry->image && !entry->material) RemakeObjects(entry);
    entry->failed = !entry->image && !entry->material;
    return !entry->failed;
}

// ---- Loading ----

void ImageCache_Reset() {
    cache.placeholder = ImageCache_Load(PLACEHOLDER, IMAGE_FROM_FILE, DRAW_STANDARD_TRANSPARENT);
}

// What was damaged may come whole the next time, so it is neither kept nor held against its name.
static bool DecodeDownload(const std::string& file, MenuImage* picture) {
    if (mnu_LoadImage(picture, file) == 0 && picture->pixelCount > 0) return true;
    mnu_ReportMissing("downloaded picture", file);
    disk_Delete(file);
    return false;
}

// The placeholder stands in until then, and for good when nothing usable comes.
static void Fetch(int handle, std::string_view address) {
    auto arrived = [handle](std::string_view, const std::string* data) {
        ImageEntry* entry = EntryOf(handle);
        if (!entry) return;
        MenuImage picture;
        entry->download_failed = !data || !DecodeDownload(entry->name, &picture);
        if (entry->download_failed) return;
        entry->source = SOURCE_FILE;
        entry->size = {picture.width, picture.height};
        MakeObjects(entry, picture.pixels.get());
    };
    EntryOf(handle)->download_failed = false;
    web_Fetch({}, address, arrived, FETCH_STORE);   // what it refuses is not tried again: a table asks for every row
}

int ImageCache_Load(std::string_view name, uint32_t loadFlags, uint32_t drawFlags, int frameHeight) {
    const bool isAddress = (loadFlags & IMAGE_FROM_ADDRESS) != 0;
    ImageEntry entry{.source = isAddress ? SOURCE_ADDRESS : SOURCE_FILE,
                     .name = isAddress ? web_CacheFileName({}, name) : std::string(name),
                     .draw_flags = drawFlags,
                     .as_material = (loadFlags & IMAGE_AS_MATERIAL) != 0,
                     .frame_height = frameHeight};
    const int known = Find(entry);
    if (known && EntryOf(known)->download_failed) Fetch(known, name);
    if (known) return known;
    if (isAddress) {
        const int handle = Add(std::move(entry));
        Fetch(handle, name);
        return handle;
    }

    // The pages name hundreds, most of which nobody sees: those are decoded when they are first drawn.
    entry.size = mnu_GetArchivedSize(name);
    if (entry.size.width > 0) return Add(std::move(entry));
    MenuImage picture;
    if (!Decode(name, &picture)) return 0;
    entry.size = {picture.width, picture.height};
    int handle = Add(std::move(entry));
    MakeObjects(EntryOf(handle), picture.pixels.get());
    return handle;
}

static bool HasTexture(const ImageEntry* entry) {
    return entry && entry->as_material && (entry->source == SOURCE_FILE || entry->source == SOURCE_PIXELS);
}

int ImageCache_Combine(std::string_view name, int first, int second, uint32_t drawFlags, int combineCode) {
    if (!HasTexture(EntryOf(first)) || !HasTexture(EntryOf(second))) return 0;
    ImageEntry entry{.source = SOURCE_COMBINED,
                     .name = std::string(name),
                     .draw_flags = drawFlags,
                     .as_material = true,
                     .size = EntryOf(first)->size,
                     .first = first,
                     .second = second,
                     .combine_code = combineCode};
    int known = Find(entry);
    return known ? known : Add(std::move(entry));
}

int ImageCache_FromPixels(std::string_view name, std::span<const uint32_t> pixels, MenuSize size, uint32_t drawFlags) {
    if (size.width <= 0 || size.height <= 0 || !image_IsSizeAllowed(size.width, size.height)) return 0;
    ImageEntry entry{
        .source = SOURCE_PIXELS, .name = std::string(name), .draw_flags = drawFlags, .as_material = true, .size = size};
    if (int known = Find(entry)) return known;
    entry.pixels.assign(pixels.begin(), pixels.end());
    entry.pixels.resize(static_cast<size_t>(size.width * size.height));
    return Add(std::move(entry));
}

int ImageCache_CopyRect(int target, int source, const MenuRect& area) {
    ImageEntry* to = EntryOf(target);
    ImageEntry* from = EntryOf(source);
    if (!to || to->source != SOURCE_PIXELS || !from || from->source != SOURCE_FILE) return MENU_FAILED;
    if (area.Width() != to->size.width || area.Height() != to->size.height) return MENU_FAILED;
    if (!from->decoded.pixels && !Decode(from->name, &from->decoded)) return MENU_FAILED;
    BlitImage32(from->decoded, {to->pixels.data(), area.Width(), area.Height(), area.Width()}, -area.left, -area.top);
    if (to->texture) Ghw::UpdateTexture(to->texture, to->pixels.data());
    return MENU_OK;
}

// ---- Use ----

int ImageCache_Width(int handle) { return ShownEntryOf(handle) ? ShownEntryOf(handle)->size.width : 0; }
int ImageCache_Height(int handle) { return ShownEntryOf(handle) ? ShownEntryOf(handle)->size.height : 0; }

void ImageCache_Draw(int handle, const MenuRect& grid, MenuScale scale, uint32_t color, int frame) {
    if (!ImageCache_Ensure(handle)) return;
    const MenuRect pixels = scale.ToScreen(grid);
    Ghw::DrawImageFrame(ShownEntryOf(handle)->image, {pixels.left, pixels.top, pixels.right, pixels.bottom}, color,
                        frame);
}

int ImageCache_SelectMaterial(int handle, uint32_t extraFlags) {
    GMaterial* material = ImageCache_Ensure(handle) ? ShownEntryOf(handle)->material : nullptr;
    if (!material) return MENU_FAILED;
    Ghw::SelectMaterial2(material, extraFlags);
    return MENU_OK;
}

void ImageCache_Flush() {
    for (ImageEntry& entry : cache.entries) FreeObjects(&entry);
}

void ImageCache_Destroy() {
    ImageCache_Flush();
    cache = {};
}
