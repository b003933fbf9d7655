/*
 * Makes 2D and volume textures out of pixels, finds them by name, reads them back, frees them and
 * counts the memory they take. For a 2D texture the pixels are halved until they keep the size
 * limits, a device texture is made at that size, and the object adopts it, counts it and then has
 * it filled. Constructors and destructors keep the two lists up to date, and the searches and the
 * free-all loops depend on that. The byte counts kept in an object must match what was added to
 * the totals, because exactly that amount is taken off again.
 */
#include "gfx/ghw/texture/texture.h"
#include "core/text/names.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include <cstring>

static GList<GTex2D> textures;

static struct {
    int64_t total = 0;   // 2D, cube and volume textures
    // Sums since the last ResetTextureStats; Touch adds a texture at most once for each value of
    // framesPresented.
    int64_t frameBytes32 = 0, frameBytes = 0;
    int edgeLimit = 4096;
} memory;

// ---- Formats ----

static constexpr struct {
    // Indexed by GhwPixelKind. Entry 0 repeats A8R8G8B8, so kind 0 and every number outside the
    // table end up there.
    GpuFormat format;
    int bytes;
} KINDS[] = {{FMT_A8R8G8B8, 4}, {FMT_A8R8G8B8, 4}, {FMT_A8, 1},   {FMT_L8, 1},           {FMT_A8L8, 2},
             {FMT_G16R16, 4},   {FMT_R16F, 2},     {FMT_R32F, 4}, {FMT_A16B16G16R16F, 8}};

static const auto& Kind(int kind) { return KINDS[kind >= 0 && kind < static_cast<int>(std::size(KINDS)) ? kind : 0]; }
GpuFormat Ghw::FormatOfKind(int kind) { return Kind(kind).format; }
int Ghw::BytesOfKind(int kind) { return Kind(kind).bytes; }

int Ghw::BytesOfFormat(uint32_t format) {
    for (const auto& kind : KINDS)
        if (kind.format == format) return kind.bytes;
    return 4;
}

// Counts the top level only. DXT1 takes half a byte a pixel and the other DXT formats one: 256 x
// 256 gives 32768 bytes as DXT1, 65536 as DXT5 and 262144 as A8R8G8B8.
int Ghw::TextureBytes(int width, int height, uint32_t format) {
    if (format == FMT_DXT1) return width * height / 2;
    return gpu_IsDxt(format) ? width * height : width * height * BytesOfFormat(format);
}

// Compression overrides the kind's own format, which stays only if neither DXT format is chosen.
// DXT1 is tested last so that it replaces DXT5 for opaque pictures; TEX_COMPRESS_FINE prevents
// that only where coarseDxt1 is set.
static GpuFormat StoredFormat(int kind, uint32_t flags) {
    GpuFormat format = Ghw::FormatOfKind(kind);
    if (!(flags & (TEX_COMPRESS | TEX_COMPRESS_FINE))) return format;
    const GhwWorkarounds& quirks = Ghw::device.quirks;
    if (quirks.dxt5) format = FMT_DXT5;
    bool dxt1WillDo = !(flags & TEX_COMPRESS_FINE) || !quirks.coarseDxt1;
    if (flags & TEX_OPAQUE && quirks.dxt1 && dxt1WillDo) format = FMT_DXT1;
    return format;
}

// ---- Sizes ----

void Ghw::HalveImage32(uint32_t* out, const uint32_t* in, int width, int height) {
    size_t stride = static_cast<size_t>(width);
    // With an edge of 1 the offset is 0, so the same pixel is read twice instead of one beyond the
    // picture. A picture 1 wide thus averages two pixels, each counted double.
    size_t right = width > 1 ? 1 : 0, below = height > 1 ? stride : 0;
    for (int y = 0; y < std::max(1, height / 2); ++y)
        for (int x = 0; x < std::max(1, width / 2); ++x) {
            const uint32_t* p = in + static_cast<size_t>(y) * 2 * stride + static_cast<size_t>(x) * 2;
            uint32_t a = p[0], b = p[right], c = p[below], d = p[below + right], sum = 0;
            // Each channel is summed apart and rounded down: four times 255 is 1020, and 1020 >> 2
            // is 255 again, so nothing spills into the next channel.
            for (int shift = 0; shift < 32; shift += 8)
                sum |=
                    ((a >> shift & 255) + (b >> shift & 255) + (c >> shift & 255) + (d >> shift & 255)) >> 2 << shift;
            *out++ = sum;
        }
}

static GpuPixels Halved(const GpuPixels& from) {
    // HalveImage32 knows no pitch and relies on packed rows of 4 bytes a pixel; other formats go
    // through the platform's routine.
    if (from.format != FMT_A8R8G8B8) return gpu_HalvePixels(from);
    GpuPixels half = gpu_NewPixels(from.format, std::max(1, from.width / 2), std::max(1, from.height / 2));
    Ghw::HalveImage32(reinterpret_cast<uint32_t*>(half.bytes.data()),
                      reinterpret_cast<const uint32_t*>(from.bytes.data()), from.width, from.height);
    return half;
}

// Halves a picture until it keeps the limits that the flags and the adapter set.
static GpuPixels PickSize(GpuPixels top, uint32_t flags) {
    // The smallest limit wins when several flags are set, since 128 is tested first. Without such
    // a flag the general limit holds.
    int limit = flags & TEX_MAX_128 ? 128 : flags & TEX_MAX_256 ? 256 : flags & TEX_MAX_512 ? 512 : memory.edgeLimit;
    // Halving never gets an edge below 1, so a limit under 1 would keep the loops running for
    // ever.
    auto over = [&](int edge) { return std::max(top.width, top.height) > std::max(1, edge); };
    while (over(limit)) top = Halved(top);
    // TEX_HALF and TEX_QUARTER work on the already limited picture: 1024 with TEX_MAX_512 and
    // TEX_HALF becomes 512, then 256. The loop after it matters when the flag's limit is larger
    // than the general one.
    for (int drop = flags & TEX_QUARTER ? 2 : flags & TEX_HALF ? 1 : 0; drop > 0; --drop) top = Halved(top);
    while (over(memory.edgeLimit)) top = Halved(top);
    return top;
}

// The smallest levels are left out; 0, the whole chain, for an edge of 1 or 2.
static int LevelCount(int edge, int most, uint32_t flags) {
    // An edge of 256 gives 7 levels, 256 down to 4. TEX_ONE_LEVEL wins over TEX_THREE_LEVELS, and
    // a count of 0 stays 0 under the latter.
    int count = 0;
    for (; edge > 2; edge /= 2) ++count;
    count = std::min(count, most);
    if (flags & TEX_ONE_LEVEL) return 1;
    return flags & TEX_THREE_LEVELS ? std::min(count, 3) : count;
}

// ---- GTexture ----

GTexture::~GTexture() { Ghw::ForgetTexture(this); }

void GTexture::Touch() {
    // A texture bound to several stages, or many times in a frame, is added once.
    if (lastFrame_ == Ghw::device.framesPresented) return;
    lastFrame_ = Ghw::device.framesPresented;
    memory.frameBytes32 += bytes32;
    memory.frameBytes += bytes;
}

// ---- GTex2D ----

GTex2D::GTex2D(std::string_view textureName) : GTexture(KIND_TEXTURE), name(textureName) { textures.Add(this); }

GTex2D::~GTex2D() {
    // Must run while `bytes` still holds what was counted. The base destructor calls ForgetTexture
    // afterwards, when the object is already off the list.
    Release();
    textures.Remove(this);
}

void GTex2D::Release() {
    texture = nullptr;
    Ghw::AddTextureMemory(-bytes);
    Ghw::SubStat(KIND_TEXTURE, bytes);
    // Zeroed so that a second Release takes nothing off. Width, height, format and levels keep
    // their old values.
    bytes = bytes32 = 0;
}

// Takes over a texture that the device has made and counts it.
void GTex2D::Adopt(GpuTextureRef made) {
    // Comes first, because the old byte count is needed to correct the totals before the new one
    // replaces it. An empty `made` therefore leaves the object without a texture and with nothing
    // counted.
    Release();
    texture = std::move(made);
    if (!texture) return;
    width = texture->info.width;
    height = texture->info.height;
    format = texture->info.format;
    bytes32 = width * height * 4;
    bytes = Ghw::TextureBytes(width, height, format);
    Ghw::AddTextureMemory(bytes);
    Ghw::AddStat(KIND_TEXTURE, bytes);
}

int GTex2D::Upload(const GpuPixels& top) {
    if (Ghw::device.device->WriteSurface({texture, 0, 0}, top) != GPU_OK) return GHW_FAILED;
    // Asks the texture for its level count, since the field `levels` may be 0 for a whole chain.
    // The lower levels are all filtered from `top`.
    if (texture->info.levels > 1) Ghw::device.device->FilterLevels(texture, &top);
    return 0;
}

int GTex2D::CreateFromPixels(const void* pixels, int pixelKind, int w, int h, uint32_t creationFlags) {
    // Counts as success and comes before Release, so a texture that the object already has stays.
    if (creationFlags & TEX_EMPTY) return 0;
    Release();
    if (!pixels || w <= 0 || h <= 0 || !Ghw::device.device) return GHW_FAILED;
    GpuPixels top = PickSize(gpu_WrapPixels(Ghw::FormatOfKind(pixelKind), w, h, pixels), creationFlags);
    // Taken from the shorter edge after the reduction, not from the size passed in.
    levels = LevelCount(std::min(top.width, top.height), INT32_MAX, creationFlags);
    GpuTextureRef made;
    GpuTextureInfo info{
        GpuTextureKind::Plain, top.width, top.height, 1, levels, StoredFormat(pixelKind, creationFlags)};
    if (Ghw::device.device->CreateTexture(info, &made) != GPU_OK) return GHW_FAILED;
    Adopt(std::move(made));
    // `top` is still in the format of pixelKind, even where StoredFormat chose DXT for the
    // texture; WriteSurface is handed both.
    return Upload(top);
}

int GTex2D::CreateBlended(const uint32_t* pixelsA, int pixelKind, int w, int h, uint32_t creationFlags,
                          const uint32_t* pixelsB) {
    if (creationFlags & TEX_EMPTY) return 0;
    Release();
    if (pixelKind != PIXELS_A8R8G8B8)
        Ghw::LogF("Unsupported texture format %d\n", pixelKind);   // the pixels are 32 bits all the same
    if (!pixelsA || !pixelsB || w <= 0 || h <= 0 || !Ghw::device.device) return GHW_FAILED;
    GpuPixels a = PickSize(gpu_WrapPixels(FMT_A8R8G8B8, w, h, pixelsA), creationFlags);
    GpuPixels b = PickSize(gpu_WrapPixels(FMT_A8R8G8B8, w, h, pixelsB), creationFlags);
    levels = LevelCount(std::min(a.width, a.height), INT32_MAX, creationFlags);
    GpuTextureRef made;
    GpuTextureInfo info{GpuTextureKind::Plain, a.width, a.height, 1, levels, StoredFormat(pixelKind, creationFlags)};
    if (Ghw::device.device->CreateTexture(info, &made) != GPU_OK) return GHW_FAILED;
    Adopt(std::move(made));
    int count = texture->info.levels;
    // Each level has its own mixture, so the chain is written level by level instead of being
    // filtered from the top.
    for (int level = 0; level < count; ++level) {
        // The weight of B in 256ths. With 5 levels it runs 0, 64, 128, 192, 256; with 7 the last
        // would be 274 and is cut to 256, which is B alone. Byte 3 of each pixel, the alpha, stays
        // that of A.
        int t = std::min(256, level * 320 / count);
        GpuPixels mixed = a;
        for (size_t i = 0; i < mixed.bytes.size(); ++i)
            if (i % 4 != 3) mixed.bytes[i] = static_cast<uint8_t>((b.bytes[i] * t + a.bytes[i] * (256 - t)) >> 8);
        Ghw::device.device->WriteSurface({texture, 0, level}, mixed);
        // Both sources shrink after the write, so that they have the size of the next level. An
        // edge of 1 stays 1.
        a = Halved(a);
        b = Halved(b);
    }
    return 0;
}

void GTex2D::UpdateFromPixels(const void* pixels, int pixelKind) {
    // The size is the stored one, after any reduction: if 1024 x 1024 was stored as 512 x 512, the
    // caller must pass 512 x 512 pixels.
    if (texture && pixels) Upload(gpu_WrapPixels(Ghw::FormatOfKind(pixelKind), width, height, pixels));
}

// `out` needs room for the whole level: level 2 of a 256 x 256 texture is 64 x 64, or 4096 values.
// If the level does not exist or cannot be read, `out` is left as it was.
void GTex2D::ReadLevel(uint32_t* out, int level) {
    GpuPixels stored;
    if (!texture || !out || level < 0 || level >= texture->info.levels) return;
    if (Ghw::device.device->ReadSurface({texture, 0, level}, &stored) != GPU_OK) return;
    GpuPixels pixels = gpu_ConvertPixels(stored, FMT_A8R8G8B8);
    // Source rows lie `pitch` bytes apart, while the output has no gaps.
    for (int y = 0; y < pixels.height; ++y, out += pixels.width)
        std::memcpy(out, pixels.bytes.data() + static_cast<size_t>(y) * static_cast<size_t>(pixels.pitch),
                    static_cast<size_t>(pixels.width) * 4);
}

void GTex2D::Select(int stage) {
    if (stage < 0 || stage >= TEXTURE_STAGES || !Ghw::device.device) return;
    Ghw::BindTexture(stage, this);
    Ghw::ApplyRenderState();
}

void GTex2D::GetSize(int* w, int* h) const {
    *w = width;
    *h = height;
}

GTex2D* GTex2D::Find(std::string_view textureName) {
    for (GTex2D* t = textures.head; t; t = t->next)
        if (name_Same(t->name, textureName)) return t;
    return nullptr;
}

// Compares addresses without reading the object, so a pointer to something already deleted can be
// asked about. The entries below rely on it before they cast a GObject.
bool GTex2D::IsValid(const GObject* object) {
    for (const GTex2D* t = textures.head; t; t = t->next)
        if (t == object) return true;
    return false;
}

// ---- The layer's entries ----

GTex2D* Ghw::FindTexture(std::string_view name) { return GTex2D::Find(name); }

GTex2D* Ghw::CreateTexture(std::string_view name, const void* pixels, int kind, int width, int height, uint32_t flags) {
    if (GTex2D* old = FindTexture(name)) return old;
    auto* t = new GTex2D(name);
    if (t->CreateFromPixels(pixels, kind, width, height, flags) != 0) {
        // Deleting also takes the name off the list, so a later call under this name tries again.
        delete t;
        return nullptr;
    }
    t->SetFlags(flags);
    return t;
}

GTex2D* Ghw::LoadTexture(std::string_view path, uint32_t flags) {
    if (GTex2D* old = FindTexture(path)) return old;
    auto* t = new GTex2D(path);
    // The object stays listed even if nothing could be loaded, so later calls with this path get
    // the same empty texture and do not read the file again.
    t->LoadFromFile(path, flags);
    t->SetFlags(flags);
    return t;
}

GTex2D* Ghw::LoadTextureFromMemory(std::string_view name, const void* data, size_t size, uint32_t flags) {
    if (GTex2D* old = FindTexture(name)) return old;
    auto* t = new GTex2D(name);
    t->InitFromMemory(data, size, flags);
    t->SetFlags(flags);
    // InitFromMemory returns nothing, so the texture itself shows whether it worked. With
    // TEX_EMPTY, having none is what was asked for.
    if (t->texture || flags & TEX_EMPTY) return t;
    delete t;
    return nullptr;
}

int Ghw::UpdateTexture(GTex2D* texture, const void* pixels) {
    if (!texture) return GHW_BAD_OBJECT;
    texture->UpdateFromPixels(pixels, PIXELS_A8R8G8B8);
    return 0;
}

int Ghw::GetTextureSize(const GObject* texture, int* width, int* height) {
    if (!GTex2D::IsValid(texture)) return GHW_BAD_OBJECT;
    static_cast<const GTex2D*>(texture)->GetSize(width, height);
    return 0;
}

int Ghw::ReadTextureLevel(GObject* texture, uint32_t* pixels, int level) {
    if (!GTex2D::IsValid(texture)) return GHW_BAD_OBJECT;
    static_cast<GTex2D*>(texture)->ReadLevel(pixels, level);
    return 0;
}

void Ghw::FreeAllTextures() {
    // The hook may be unset. It runs while the textures still exist; the loop after it ends
    // because each destructor takes its object off the list.
    if (owners.forgetFontPages) owners.forgetFontPages();
    while (textures.head) delete textures.head;
}

// Read when a texture is made; those that exist keep their size.
void Ghw::SetTextureLimit(int edge) { memory.edgeLimit = std::max(1, edge); }
int Ghw::GetTextureLimit() { return memory.edgeLimit; }
void Ghw::ResetTextureStats() { memory.frameBytes32 = memory.frameBytes = 0; }
void Ghw::AddTextureMemory(int64_t bytes) { memory.total += bytes; }

int64_t Ghw::TextureStat(int which) {
    switch (which) {
    case STAT_TEXTURES:
        return memory.total;
    case STAT_FRAME_BYTES32:
        return memory.frameBytes32;
    case STAT_FRAME_BYTES:
        return memory.frameBytes;
    }
    return 0;
}

// ---- Volume textures ----

static GList<GTex3D> volumes;

GTex3D::GTex3D(std::string_view textureName) : GTexture(KIND_VOLUME), name(textureName) { volumes.Add(this); }

GTex3D::~GTex3D() {
    Ghw::AddTextureMemory(-bytes);
    volumes.Remove(this);
}

void GTex3D::CreateFromPixels(const void* pixels, int pixelKind, int w, int h, int d, uint32_t creationFlags) {
    if (creationFlags & TEX_EMPTY) return;
    texture = nullptr;
    Ghw::AddTextureMemory(-bytes);
    bytes = bytes32 = 0;
    if (!pixels || w <= 0 || h <= 0 || d <= 0 || !Ghw::device.device) return;
    // The shortest of the three edges decides, with 4 levels at most: 64 x 64 x 16 gets 3, 32 x 32
    // x 32 gets 4.
    levels = LevelCount(std::min({w, h, d}), 4, creationFlags);
    GpuPixels whole = gpu_NewPixels(Ghw::FormatOfKind(pixelKind), w, h, d);
    // The kind and the size decide how much is read: 32 x 32 x 32 in A8R8G8B8 needs 131072 bytes
    // behind `pixels`.
    std::memcpy(whole.bytes.data(), pixels, whole.bytes.size());
    GpuTextureInfo info{GpuTextureKind::Volume, w, h, d, levels, whole.format};
    if (Ghw::device.device->CreateTexture(info, &texture) != GPU_OK) return;
    // Size and byte count are set only once the texture exists, so after a failure the destructor
    // has nothing to take off.
    width = w, height = h, depth = d, format = whole.format;
    bytes = bytes32 = static_cast<int>(whole.bytes.size());
    Ghw::AddTextureMemory(bytes);
    Ghw::device.device->WriteSurface({texture, 0, 0}, whole);
    if (texture->info.levels > 1) Ghw::device.device->FilterLevels(texture, &whole);
}

GTex3D* GTex3D::Find(std::string_view textureName) {
    for (GTex3D* t = volumes.head; t; t = t->next)
        if (name_Same(t->name, textureName)) return t;
    return nullptr;
}

bool GTex3D::IsValid(const GObject* object) {
    for (const GTex3D* t = volumes.head; t; t = t->next)
        if (t == object) return true;
    return false;
}

void Ghw::FreeAllVolumeTextures() {
    while (volumes.head) delete volumes.head;
}
