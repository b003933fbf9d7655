#include "worldrender/particles/draw/pages.h"
#include "core/files/files.h"
#include "core/log/assert.h"
#include "core/text/format.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/tga.h"
#include "render/manager/manager.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/draw/blends.h"
#include "worldrender/particles/draw/shaders.h"
#include <algorithm>
#include <list>

static constexpr int LARGE_PAGE = 1024, SMALL_PAGE = 256;
static constexpr float INSET_PIXELS = 2.5f;
static constexpr float BUMP_STRENGTH = 0.125f, DISTORT_STRENGTH = 0.03125f;

// What pages are made from, beside the files.
struct PageInputs {
    size_t textures = 0;
    uint32_t flags = 0;   // GhwTextureFlags
    bool operator==(const PageInputs&) const = default;
};

static std::list<ParticleTexturePage> pages;
static PageInputs builtFrom;

// --- Packing

ParticleTexturePage ptl_MakeEmptyPage(ParticleBlend blend) {
    int size = blend <= PTL_PREMULT ? LARGE_PAGE : SMALL_PAGE;
    return {blend, size, std::vector<int>(static_cast<size_t>(size))};
}

// An additive picture is a premultiplied one without alpha.
static ParticleBlend Family(ParticleBlend blend) { return blend == PTL_ADDITIVE ? PTL_PREMULT : blend; }

std::optional<PagePlace> ptl_PackOnPage(ParticleTexturePage* page, ParticleBlend blend, int width, int height) {
    if (Family(blend) != Family(page->blend)) return std::nullopt;
    std::optional<PagePlace> best;
    auto columns = page->skyline.begin();
    for (int x = 0; x < page->size - width; ++x) {
        if (x > 0 && columns[x] == columns[x - 1]) continue;   // no lower than the place before it
        int y = *std::max_element(columns + x, columns + x + width);
        if (y + height <= page->size && (!best || y < best->y)) best = {x, y};
    }
    if (best) std::fill_n(columns + best->x, width, best->y + height);
    return best;
}

void ptl_MakeNormalMap(std::vector<uint32_t>* pixels, int size, float strength, bool fullBlue) {
    const std::vector<uint32_t> source = *pixels;
    auto height = [&](int x, int y) {
        return static_cast<float>(source[static_cast<size_t>((y + size) % size * size + (x + size) % size)] & 255);
    };
    auto byte = [](float c) { return static_cast<uint32_t>(std::clamp(static_cast<int>((c + 1) * 127.5f), 0, 255)); };
    uint32_t* pixel = pixels->data();
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x, ++pixel) {
            Vec3 n = math_Normalize({-strength * (height(x + 1, y) - height(x - 1, y)),
                                     -strength * (height(x, y - 1) - height(x, y + 1)), 2});
            *pixel = (*pixel & 0xFF000000) | byte(n.x) << 16 | byte(n.y) << 8 | (fullBlue ? 255 : byte(n.z));
        }
}

// --- Pictures

bool ptl_ReadImage(GImageRecord* image, const std::string& name, bool headerOnly) {
    if (!file_IsBareName(name)) return false;
    Bytes file;
    if (!file_ReadDiskAll("tga\\" + name, &file)) return ImportTGAFromPff32(image, name) == 0;
    return (headerOnly ? ReadTGAInfo(image, file) : DecodeTGA32(image, file, name)) == 0;
}

// Those that can be placed, the widest first.
static std::vector<ParticleTexture*> ReadTextureSizes(ParticleLibrary* library) {
    std::vector<ParticleTexture*> usable;
    for (const auto& texture : library->textures) {
        if (texture->file.empty()) continue;   // plain squares, on purpose
        GImageRecord image;
        bool found = ptl_ReadImage(&image, texture->file, /*headerOnly=*/true) && image.width > 0 && image.height > 0;
        texture->width = found ? image.width : 0;
        texture->height = found ? image.height : 0;
        int pageSize = ptl_MakeEmptyPage(texture->blend).size;
        if (!found)
            library->ReportFault(texture->file + ": the particle texture cannot be read");
        else if (texture->width >= pageSize || texture->height > pageSize)
            library->ReportFault(texture->file + text_Format(": too large for a particle page of %d pixels", pageSize));
        else
            usable.push_back(texture.get());
    }
    std::ranges::stable_sort(usable, std::greater(), &ParticleTexture::width);
    return usable;
}

// False: no space on this page. The place of a picture that turns out damaged stays empty.
static bool Place(ParticleTexture* texture, ParticleTexturePage* page, std::vector<uint32_t>* pixels) {
    std::optional<PagePlace> place = ptl_PackOnPage(page, texture->blend, texture->width, texture->height);
    if (!place) return false;
    auto share = [&](int pixel) { return static_cast<float>(pixel) / static_cast<float>(page->size); };
    texture->page = page;
    texture->u0 = share(place->x);
    texture->v0 = share(place->y);
    texture->u1 = share(place->x + texture->width);
    texture->v1 = share(place->y + texture->height);
    texture->inset = INSET_PIXELS * share(1);

    GImageRecord image;
    if (!ptl_ReadImage(&image, texture->file, /*headerOnly=*/false)) return true;
    uint32_t kept = texture->blend == PTL_ADDITIVE ? 0x00FFFFFF : 0xFFFFFFFF;
    for (int y = 0; y < std::min<int>(image.height, texture->height); ++y)
        for (int x = 0; x < std::min<int>(image.width, texture->width); ++x)
            (*pixels)[static_cast<size_t>((place->y + y) * page->size + place->x + x)] =
                image.pixels[static_cast<size_t>(y * image.width + x)] & kept;
    return true;
}

// --- Pages

static uint32_t TextureFlags() {
    uint32_t flags = TEX_THREE_LEVELS | TEX_TRUE_COLOR;
    if (game_Video.object_texdetail <= 1) flags |= TEX_COMPRESS_FINE;
    if (game_Video.particle_density <= 1) flags |= TEX_HALF;
    return flags;
}

static void FinishPage(ParticleTexturePage* page, std::vector<uint32_t>* pixels) {
    static int pagesMade;   // a texture's name is its identity, so no two pages of a run may share one
    if (page->blend == PTL_BUMP || page->blend == PTL_BUMPADD)
        ptl_MakeNormalMap(pixels, page->size, BUMP_STRENGTH, /*fullBlue=*/false);
    if (page->blend == PTL_DISTORT) ptl_MakeNormalMap(pixels, page->size, DISTORT_STRENGTH, /*fullBlue=*/true);
    ++pagesMade;
    std::string name = text_Format("PTLPage%08X:%d_%d", static_cast<unsigned>(pagesMade), page->blend, pagesMade);
    page->texture = Ghw::CreateTexture(name, pixels->data(), PIXELS_A8R8G8B8, page->size, page->size, TextureFlags());
    ptl_CreateMaterials(page);
}

void ptl_BuildPages(ParticleLibrary* library) {
    PageInputs inputs{library->textures.size(), TextureFlags()};
    if (!Ghw::GetDevice() || inputs == builtFrom) return;
    ptl_FreePages(library);
    gfx_Manager.RedrawLoadingProgress();
    ptl_CreateShaders();
    std::vector<ParticleTexture*> waiting = ReadTextureSizes(library);
    while (!waiting.empty()) {   // the first always fits its empty page
        ParticleTexturePage& page = pages.emplace_back(ptl_MakeEmptyPage(waiting.front()->blend));
        std::vector<uint32_t> pixels(static_cast<size_t>(page.size * page.size));
        for (ParticleTexture*& texture : waiting) {
            if (Place(texture, &page, &pixels)) texture = nullptr;
            gfx_Manager.RedrawLoadingProgress();
        }
        ASSERT(!waiting.front());
        std::erase(waiting, nullptr);
        FinishPage(&page, &pixels);
    }
    builtFrom = inputs;
}

void ptl_FreePages(ParticleLibrary* library) {
    for (const auto& texture : library->textures) texture->page = nullptr;
    for (ParticleTexturePage& page : pages) {
        ptl_FreeMaterials(&page);
        Ghw::FreeTexture(page.texture);
    }
    pages.clear();
    builtFrom = {};
    ptl_ReleaseShaders();
}
