#include "gfx/variants/variants.h"
#include "core/bytes/checksum.h"
#include "core/chunkfile.h"
#include "core/files/lastextension.h"
#include "core/log/log.h"
#include <algorithm>
#include <cctype>

static constexpr uint32_t NORMALS = 0x1000000;   // a mark that the layer only stores

static std::string Variant(std::string_view file, std::string_view kind, int variant) {
    return std::string(file).append(kind) + ':' + static_cast<char>('1' + variant);
}

// ---- Reading pictures ----

static std::string Upper(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    return out;
}
static bool IsTga(std::string_view f) { return file_HasLastExtension(f, ".tga"); }
static bool IsMdt(std::string_view f) { return file_HasLastExtension(f, ".mdt"); }
static bool IsPcx(std::string_view f) { return file_HasLastExtension(f, ".pcx"); }

static bool Read(std::string_view file, GImageRecord* image) {
    int result = IsTga(file) || IsMdt(file) ? ImportTGAFromPff32(image, file)
                 : IsPcx(file)              ? ImportPCXFromPff32(image, file)
                                            : int{IMAGE_NO_FILE};
    return result == 0 && image->pixels;
}

// The ".dds" that stands in for a picture; empty when the picture itself is to be read.
static std::string Substitute(std::string_view file) {
    if (file_PrefersDisk() && file_Exists(file)) return {};
    std::string dds = file_SetLastExtension(file, "dds");
    return file_ExistsAny(dds) ? dds : std::string();
}

static GTex2D* FromDds(const std::string& name, const std::string& dds, uint32_t flags) {
    GImageRecord image;
    if (ImportDDSFromPff32(&image, dds) != 0 || !image.pixels) return nullptr;
    auto size = static_cast<size_t>(image.pixelCount);
    GTex2D* texture = Ghw::LoadTextureFromMemory(name, image.pixels.get(), size, flags | TEX_AS_FILE | TEX_TRUE_COLOR);
    if (texture) texture->checksum = util_SumFirstHalf(image.pixels.get(), size);
    return texture;
}

static GTex2D* Make(const std::string& name, const GImageRecord& image, uint32_t flags) {
    return Ghw::CreateTexture(name, image.pixels.get(), PIXELS_A8R8G8B8, image.width, image.height, flags);
}
static GTex2D* MakeCounted(const std::string& name, const GImageRecord& image, uint32_t flags) {
    GTex2D* texture = Make(name, image, flags);
    if (texture) texture->checksum = util_SumFirstHalf(image.pixels.get(), static_cast<size_t>(ImageDataSize32(image)));
    return texture;
}

template <class F> static void ForEachPixel(GImageRecord& image, F&& f) {
    uint32_t* end = image.pixels.get() + image.width * image.height;
    for (uint32_t* p = image.pixels.get(); p != end; ++p) *p = f(*p);
}
static uint32_t Grey(uint32_t level) { return 0xff000000 | level * 0x010101; }

// The greys of an 8-bit picture as 32-bit pixels; nothing when it is no PCX.
static bool ReadGreys(std::string_view file, GImageRecord* out) {
    GImageRecord8 image;
    if (!IsPcx(file) || ImportPCXFromPff(&image, file) != 0 || !image.pixels) return false;
    if (!AllocImage32(out, image.width, image.height)) return false;
    for (int i = 0; i < image.width * image.height; ++i) {
        const uint8_t* c = image.palette + image.pixels[static_cast<size_t>(i)] * 4;
        out->pixels[static_cast<size_t>(i)] = Grey(static_cast<uint32_t>((c[0] + c[1] + c[2]) * 85) >> 8);
    }
    return true;
}

// ---- Looks ----

GTex2D* gsys_LoadTexture(std::string_view asked, int variant, uint32_t flags) {
    std::string name = Variant(asked, "", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    size_t point = asked.rfind('.');   // what stands behind the extension is dropped
    std::string file(asked.substr(0, point == asked.npos ? point : point + 4));
    if (!IsMdt(file))
        if (std::string dds = Substitute(file); !dds.empty()) return FromDds(name, dds, flags);
    GImageRecord image;
    return Read(file, &image) ? MakeCounted(name, image, flags | (IsTga(file) ? uint32_t{TEX_TRUE_COLOR} : 0))
                              : nullptr;
}

GTex2D* gsys_LoadTextureMask(std::string_view file, int variant, uint32_t flags) {
    std::string name = Variant(file, "", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    GImageRecord image;
    if (!Read(file, &image)) return nullptr;
    if (IsPcx(file)) ForEachPixel(image, [](uint32_t p) { return p << 24 | 0xffffff; });
    return MakeCounted(name, image, flags);
}

GTex2D* gsys_LoadTextureWithAlpha(std::string_view file, std::string_view alphaFile, int variant, uint32_t flags) {
    std::string name = Variant(std::string(file) + '/', alphaFile, variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    if (std::string dds = Substitute(file); !dds.empty()) return FromDds(name, dds, flags);
    GImageRecord image, alpha;
    if (!Read(file, &image)) return nullptr;
    if (IsPcx(file) && ReadGreys(alphaFile, &alpha) && alpha.width == image.width && alpha.height == image.height) {
        const uint32_t* grey = alpha.pixels.get();
        ForEachPixel(image, [&grey](uint32_t p) { return *grey++ << 24 | (p & 0xffffff); });
    }
    return MakeCounted(name, image, flags | (IsPcx(file) ? 0 : uint32_t{TEX_TRUE_COLOR}));
}

GTex2D* gsys_LoadTextureAlphaFromColor(std::string_view file, int variant, uint32_t flags) {
    std::string name = Variant(file, ":CA", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    GImageRecord image;
    if (IsMdt(file) || !Read(file, &image)) return nullptr;
    uint32_t flip = flags & INVERT_ALPHA ? 0xff : 0;
    ForEachPixel(image, [flip](uint32_t p) { return (p ^ flip) << 24 | 0xffffff; });
    return Make(name, image, flags | TEX_TRUE_COLOR);
}

GTex2D* gsys_LoadTextureAC(std::string_view file, std::string_view alphaFile, int variant, uint32_t flags) {
    std::string name = Variant(std::string(file) + '/', std::string(alphaFile) + ":AC", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    if (std::string dds = Substitute(file); !dds.empty()) return FromDds(name, dds, flags);
    GImageRecord image;
    if (!file_ExistsAny(file)) return nullptr;
    if (IsTga(file)) {
        if (!Read(file, &image)) return nullptr;
        ForEachPixel(image, [](uint32_t p) { return Grey(p >> 24); });
    } else if (!ReadGreys(alphaFile, &image)) {
        return nullptr;
    }
    return Make(name, image, flags);
}

// ---- Maps from heights ----

static GTex2D* MakeNormals(const std::string& name, const GImageRecord& image, uint32_t flags, float scale) {
    std::vector<uint32_t> normals = gsys_NormalMapOf(image.pixels.get(), image.width, image.height, scale);
    if (normals.empty()) return nullptr;
    return Ghw::CreateTexture(name, normals.data(), PIXELS_A8R8G8B8, image.width, image.height, flags);
}

GTex2D* gsys_LoadTextureB(std::string_view asked, int variant, uint32_t flags, float scale) {
    std::string name = Variant(asked, ":B", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    std::string_view file = asked.substr(0, asked.find(':'));
    GImageRecord image;
    if (IsMdt(file) || !Read(file, &image)) return nullptr;
    return MakeNormals(name, image, flags | NORMALS | (IsTga(file) ? uint32_t{TEX_TRUE_COLOR} : 0), scale);
}

int gsys_LoadHeightSource(GImageRecord* image, std::string_view file) {
    if (!IsTga(file)) return 0;
    std::string dds = Substitute(file);
    int result = dds.empty() ? ImportTGAFromPff32(image, file) : DecompressDDSFromPff32(image, dds);
    return result == 0 && image->pixels;
}

GTex2D* gsys_LoadTextureBA(std::string_view file, std::string_view heightFile, int variant, uint32_t flags,
                           float scale) {
    std::string name = Variant(file, ":BA", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    GImageRecord image;
    if (IsMdt(file)) return Read(file, &image) ? Make(name, image, flags | NORMALS | TEX_TRUE_COLOR) : nullptr;
    if (IsTga(file)) {
        if (!gsys_LoadHeightSource(&image, file)) return nullptr;
        ForEachPixel(image, [](uint32_t p) { return (p >> 24) * 0x010101 | p << 24; });
    } else if (!ReadGreys(heightFile, &image)) {
        return nullptr;
    }
    return MakeNormals(name, image, flags | NORMALS | (IsTga(file) ? uint32_t{TEX_TRUE_COLOR} : 0), scale);
}

GTex2D* gsys_LoadTextureAO(std::string_view file, int variant, uint32_t flags) {
    std::string name = Variant(file, ":AO", variant);
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    GImageRecord image;
    if (!gsys_LoadHeightSource(&image, file)) return nullptr;
    ForEachPixel(image, [](uint32_t) { return 0xffffffffu; });
    return Make(name, image, flags);
}

GTex3D* gsys_LoadTextureHZ(std::string_view file, int variant, uint32_t flags) {
    std::string name = Variant(file, ":HZ", variant);
    if (GTex3D* known = GTex3D::Find(name)) return known;
    GImageRecord image;
    if (!gsys_LoadHeightSource(&image, file) || image.width < 4 || image.height < 4) return nullptr;
    auto* texture = new GTex3D(name);
    texture->CreateFromPixels(gsys_HorizonMapOf(image.pixels.get(), image.width, image.height).data(), PIXELS_A8R8G8B8,
                              image.width / 4, image.height / 4, 16, flags);
    return texture;
}

// ---- Maps from chunk files ----

// The payload: three words, width, height, depth (of volumes), a word, and from byte 28 the texels.
struct StoredMap {
    int width = 0, height = 0, depth = 1;
    std::span<const uint8_t> texels;
};
static bool ReadMap(ChunkFile& file, const std::string& name, uint32_t tag, bool volume, int texelBytes,
                    StoredMap* out) {
    constexpr uint32_t LARGEST = 4096;
    const ChunkNode* chunk = file.Load(name) == 0 ? file.FindChild(/*parent=*/nullptr, tag) : nullptr;
    ByteReader r = chunk ? chunk->Reader() : ByteReader();
    r.Skip(12);
    uint32_t width = r.U32(), height = r.U32(), depth = r.U32();
    if (!volume) depth = 1;
    r.Skip(4);
    bool sound = !r.Failed() && width - 1 < LARGEST && height - 1 < LARGEST && depth - 1 < LARGEST &&
                 r.Fits(uint64_t{width} * height * depth, static_cast<size_t>(texelBytes));
    if (!sound) {
        log_Problem("%s: missing, or not the texture map that was asked for", name.c_str());
        return false;
    }
    *out = {static_cast<int>(width), static_cast<int>(height), static_cast<int>(depth),
            r.Take(size_t{width} * height * depth * static_cast<size_t>(texelBytes))};
    return true;
}

static GTex2D* LoadMap(std::string_view asked, const char* kind, uint32_t tag, int pixelKind, uint32_t flags) {
    std::string file = Upper(asked), name = file + kind;
    if (GTex2D* known = Ghw::FindTexture(name)) return known;
    ChunkFile chunks;
    StoredMap map;
    if (!ReadMap(chunks, file, tag, /*volume=*/false, Ghw::BytesOfKind(pixelKind), &map)) return nullptr;
    return Ghw::CreateTexture(name, map.texels.data(), pixelKind, map.width, map.height, flags);
}

GTex2D* gsys_LoadNormalMap(std::string_view file, uint32_t flags) {
    return LoadMap(file, ":NML", ChunkId("NQ8B"), PIXELS_A8R8G8B8, flags);
}
GTex2D* gsys_LoadOcclusionMap(std::string_view file, uint32_t flags) {
    return LoadMap(file, ":AO", ChunkId("AOC8"), PIXELS_A8, flags);
}
GTex3D* gsys_LoadHorizonMap(std::string_view asked, uint32_t flags) {
    std::string file = Upper(asked), name = file + ":HZ";
    if (GTex3D* known = GTex3D::Find(name)) return known;
    ChunkFile chunks;
    StoredMap map;
    if (!ReadMap(chunks, file, ChunkId("HRZ8"), /*volume=*/true, 1, &map)) return nullptr;
    auto* texture = new GTex3D(name);
    texture->CreateFromPixels(map.texels.data(), PIXELS_A8, map.width, map.height, map.depth, flags);
    return texture;
}
