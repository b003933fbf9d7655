#include "worldrender/terrain/draw/pictures/textures.h"
#include "core/bytes/checksum.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/caps.h"
#include "gfx/image/image.h"
#include "gfx/variants/variants.h"
#include "missions/load/errors.h"
#include "render/lights/looks.h"
#include "world/env/environment.h"
#include "world/terrain/data/polydata.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/view.h"
#include <algorithm>

TerrainOptions polytrn_Options;
TerrainTextures polytrn_Textures;
TerrainChecks polytrn_Checks;
TerrainLight polytrn_Light;

// Texture flags beyond those of the graphics layer's own use.
static constexpr uint32_t QUARTER_FLAGS = TEX_CLAMP | TEX_MIPPED;

void polytrn_SetOptions(const TerrainOptions& options) {
    polytrn_Options = options;
    polytrn_SetGlobalDetail(0.2f + 0.8f * std::clamp(options.detail, 0.0f, 1.0f));
}

// --- Shaders

// What a view needs: is there a map of weights, three coloured details, a second detail, water over the camera?
struct TileShader {
    bool blend = false, colours = false, second = false, underwater = false;
};
static constexpr TileShader SHADERS[] = {
    {.blend = true, .colours = true, .second = true},
    {.blend = true, .colours = true},
    {.blend = true, .second = true},
    {.blend = true},
    {},
    {.blend = true, .underwater = true},
    {.underwater = true},
};

// All of them: GroundText defines what a variant has. c[0] is the sky's light, c[1] the sun's; a tile's alpha says how
// much of the sun falls there. The fifth coordinates are the place in the world. Lamps are added in the same pass:
// cheaper than a pass for each over all that it shines on, and the ground's grain shows in their light.
static constexpr char GROUND[] = R"(
vec4 pixel() {
    vec4 tile = texture(s0, coord[0].xy);
#ifdef UNDERWATER   // sunlight wavers: the wave picture takes the place of the second detail
    vec3 wave = texture(s3, coord[3].xy).rgb;
    vec3 sunlight = 4.0 * wave * wave * tile.a * c[1].rgb;
#else
    vec3 sunlight = tile.a * c[1].rgb;
#endif
    vec3 lit = (c[0].rgb + sunlight) * tile.rgb;

    vec4 first = texture(s1, coord[1].xy);
#ifdef BLEND
    vec4 weight = texture(s2, coord[2].xy);   // paved ground's is in alpha, and so is its picture
#ifdef SECOND
    lit *= 2.0 * dot(texture(s3, coord[3].xy).rgb, weight.rgb) + weight.a;
#endif
#ifdef COLOURS
    vec3 detail = first.rgb * weight.r + texture(s4, coord[1].xy).rgb * weight.g +
                  texture(s5, coord[1].xy).rgb * weight.b + first.a * weight.a;
#else   // three grey ones in one picture
    vec3 detail = vec3(dot(first, weight));
#endif
#else
    vec3 detail = first.rgb;
#endif

#ifdef LAMPS   // so many; each has the two constants of a LightConstants, from c[2] on
    vec3 normal = bx2(texture(s3, coord[1].xy)).xyz, shine = vec3(0.0);
    for (int i = 2; i < 2 + 2 * LAMPS; i += 2)
        shine += lamp((c[i].xyz - coord[4].xyz).zxy * c[i].w, normal) * c[i + 1].rgb;
    vec3 seen = topped(detail * (4.0 * lit + 2.0 * shine * tile.rgb));
#else
    vec3 seen = 4.0 * lit * detail;
#endif

#ifdef CLIPPED   // the water's mirror shows no ground below a height
    // After the textures are read: behind a discard a graphics card does not know how fine to read them.
    if (coord[4].y < c[1].a) discard;
#endif
    return vec4(seen, tile.a);
}
)";

static std::string GroundText(const TileShader& shader, bool clipped, size_t lamps) {
    std::string text;
    if (shader.blend) text += "#define BLEND\n";
    if (shader.colours) text += "#define COLOURS\n";
    if (shader.second) text += "#define SECOND\n";
    if (shader.underwater) text += "#define UNDERWATER\n";
    if (clipped) text += "#define CLIPPED\n";
    if (lamps > 0) text += "#define LAMPS " + std::to_string(lamps) + "\n" + LIGHT_FUNCTIONS;
    return text + GROUND;
}

// For each shader, whole and clipped; they read their textures from the slots.
static GMaterial* tileMaterials[2][std::size(SHADERS)];
static GMaterial* lampMaterials[2][TILE_LAMPS];   // for greys and colours, by the number of lamps less one

static GMaterial* CreateTileMaterial(const TileShader& shader, bool clipped, size_t lamps) {
    GhwStageSetup setup{};
    setup.count = TEXTURE_STAGES;
    setup.blend = {BLEND_ONE, BLEND_ZERO, 0};
    std::string text = GroundText(shader, clipped, lamps);
    if (!Ghw::CreateShader(GpuShaderKind::Pixel, text, &setup.pixelShader, "ground shader")) return nullptr;
    const int slots[TEXTURE_STAGES] = {SLOT_TILE,     SLOT_DETAIL,  SLOT_BLEND, lamps ? SLOT_NORMALS : SLOT_DETAIL2,
                                       SLOT_DETAIL_B, SLOT_DETAIL_C};
    GMaterial* material = Ghw::CreateCustomSlotMaterial6(slots, &setup, MODE_FOG);
    if (!material) return nullptr;
    material->SetLightingPacked(nullptr);
    material->SetTexCoordGen(0, Ghw::COORDS_SET0, 0);
    material->SetTexCoordGen(1, Ghw::COORDS_SET1, 0);
    material->SetTexCoordGen(2, Ghw::COORDS_SET0_MATRIX, MATRIX_BLEND);
    material->SetTexCoordGen(3, Ghw::COORDS_SET1_MATRIX, MATRIX_DETAIL2);
    if (clipped || lamps) material->SetTexCoordGen(4, Ghw::COORDS_POSITION3, MATRIX_CAMERA);
    return material;
}

static void SendGroundLight(float clipHeight) {
    const TerrainLight& l = polytrn_Light;
    const float light[2][4] = {{l.sky.x, l.sky.y, l.sky.z, 0}, {l.sun.x, l.sun.y, l.sun.z, clipHeight}};
    Ghw::GetDevice()->SetPixelShaderConstantF(0, light[0], 2);
}

bool polytrn_CanAddLamps() {
    const TerrainTextures& t = polytrn_Textures;
    return t.blends[0] && !t.detail2;
}

void polytrn_SelectLitTileMaterial(std::span<const LightHandle> lamps) {
    SendGroundLight(0);
    for (size_t i = 0; i < lamps.size(); ++i) {
        const LightConstants c = light_GetConstants(lamps[i]);
        Ghw::GetDevice()->SetPixelShaderConstantF(static_cast<int>(2 + 2 * i), c.place, 1);
        Ghw::GetDevice()->SetPixelShaderConstantF(static_cast<int>(3 + 2 * i), c.color, 1);
    }
    Ghw::SelectMaterial(lampMaterials[polytrn_Textures.details[1] != nullptr][lamps.size() - 1], MODE_NO_LIGHTING);
}

void polytrn_SelectTileMaterial(bool underwater, std::optional<float> clipHeight) {
    SendGroundLight(clipHeight.value_or(0));
    const TerrainTextures& t = polytrn_Textures;
    bool blend = t.blends[0], colours = blend && t.details[1] && t.details[2], second = blend && t.detail2;
    underwater = underwater && !colours && !second && Ghw::textureSlots[SLOT_DETAIL2];
    for (size_t i = 0; i < std::size(SHADERS); ++i) {
        const TileShader& s = SHADERS[i];
        if (s.blend != blend || s.colours != colours || s.second != second || s.underwater != underwater) continue;
        Ghw::SelectMaterial(tileMaterials[clipHeight.has_value()][i], MODE_NO_LIGHTING);
        return;
    }
}

static Vec3 Channels(uint32_t rgb) {
    auto channel = [rgb](int shift) { return static_cast<float>(rgb >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0)};
}

void polytrn_SetLightColors(uint32_t sun, uint32_t sky) {
    TerrainLight& l = polytrn_Light;
    l.sun = Channels(sun), l.sky = Channels(sky);
    l.depth = l.sky + l.sun * 0.707f;
}

// --- Pictures

static bool Import(GImageRecord* image, const std::string& name) {
    if (name.empty() || !file_ExistsAny(name)) return false;
    return (file_HasExtension(name, ".pcx") ? ImportPCXFromPff32(image, name) : ImportTGAFromPff32(image, name)) == 0;
}

static uint32_t SumFirstHalf(const GImageRecord& image) {
    return util_SumFirstHalf(image.pixels.get(), sizeof(uint32_t) * image.width * image.height);
}

// A repeating picture; the second one, when there is one of the same size, becomes its alpha.
static GTexture* LoadDetail(const std::string& name, const std::string& alphaName, uint32_t flags) {
    if (name.empty()) return nullptr;
    GImageRecord image, alpha;
    if (!Import(&alpha, alphaName) || !Import(&image, name) || alpha.width != image.width ||
        alpha.height != image.height) {
        GTexture* texture = gsys_LoadTexture(name, 0, flags);
        if (!texture) log_Problem("%s: missing or unreadable", name.c_str());
        return texture;
    }
    for (int i = 0; i < image.width * image.height; ++i)
        image.pixels[i] = (image.pixels[i] & 0xffffff) | alpha.pixels[i] << 24;
    return Ghw::CreateTexture("terrain:" + name, image.pixels.get(), PIXELS_A8R8G8B8, image.width, image.height, flags);
}

void polytrn_SplitQuadrants(const uint32_t* image, uint32_t* out, int side) {
    int half = side / 2;
    for (int q = 0; q < 4; ++q)
        for (int row = 0; row < half; ++row)
            out = std::copy_n(image + (row + half * (q & 1)) * side + half * (q >> 1), half, out);
}

// Where two quarters meet, neither can see the other's pixels: both get the mean of the two at their edge.
static void JoinQuarters(std::vector<uint32_t>* image, int side) {
    auto join = [](uint32_t& a, uint32_t& b) { a = b = (a & b) + ((a ^ b) >> 1 & 0x7f7f7f7f); };
    uint32_t* middle = &(*image)[side / 2 * side];
    for (int i = 0; i < side; ++i) join(middle[i - side], middle[i]);
    for (int row = 0; row < side; ++row) join((*image)[row * side + side / 2 - 1], (*image)[row * side + side / 2]);
}

static void CreateQuarters(GTexture* (&textures)[4], const char* name, const uint32_t* image, int side,
                           uint32_t flags) {
    std::vector<uint32_t> joined(image, image + side * side), quarters(side * side);
    JoinQuarters(&joined, side);
    polytrn_SplitQuadrants(joined.data(), quarters.data(), side);
    for (int i = 0; i < 4; ++i)
        textures[i] = Ghw::CreateTexture(name + std::to_string(i), &quarters[i * side * side / 4], PIXELS_A8R8G8B8,
                                         side / 2, side / 2, flags);
}

static Vec3 AverageColour(const std::string& name) {
    GImageRecord image;
    if (!Import(&image, name)) return {0.5f, 0.5f, 0.5f};
    Vec3 sum;
    int count = image.width * image.height;
    for (int i = 0; i < count; ++i) sum = sum + Channels(image.pixels[i]);
    return sum * (1.0f / static_cast<float>(count));
}

static void LoadDetails(int shaderLevel) {
    const PolyTrnDesc& d = polytrn_Desc;
    TerrainTextures& t = polytrn_Textures;
    int size = polytrn_Options.textures;
    uint32_t flags = TEX_MIPPED | (size == 0 ? TEX_QUARTER : size < 3 ? TEX_HALF : 0u);
    const std::string& alpha = d.detailMapPaved.empty() ? d.detailMapDist : d.detailMapPaved;
    if (shaderLevel == 2 && !d.detailMapC[0].empty())
        for (int i = 0; i < 3; ++i) t.details[i] = LoadDetail(d.detailMapC[i], i == 0 ? alpha : d.detailMapDist, flags);
    else
        t.details[0] = LoadDetail(d.detailMap, alpha, flags);
    t.detail2 = LoadDetail(d.detailMap2, d.detailMapDist2, flags);
    constexpr float BUMP_SCALE = 0.03125f;
    t.farDetail = gsys_LoadTextureB(d.detailMap, 0, flags, BUMP_SCALE);

    for (const std::string* name : {&d.detailMap, &d.detailMap2})
        if (GImageRecord image; Import(&image, *name)) polytrn_Checks.details += SumFirstHalf(image);
    if (d.detailBlendMap.empty()) t.averageDetail = AverageColour(d.detailMap);
}

// Weights that add up to 255; all to the first detail where there are none. Alpha says how much of the ground is not
// paved, and becomes the pavement's own weight.
static uint32_t NormalizeWeights(uint32_t pixel, bool hasPavement) {
    uint32_t r = pixel >> 16 & 255, g = pixel >> 8 & 255, b = pixel & 255, sum = r + g + b;
    uint32_t open = hasPavement ? pixel >> 24 : 255, paved = (255 - open) << 24;
    if (sum == 0) return paved | open << 16;
    uint32_t f = open * 0x101 / sum;
    return paved | (r * f >> 8) << 16 | (g * f >> 8) << 8 | b * f >> 8;
}

static bool LoadBlendMap() {
    const std::string& name = polytrn_Desc.detailBlendMap;
    if (name.empty()) return true;
    GImageRecord image;
    if (!Import(&image, name) || image.width < 2 || image.height < image.width) {   // it is cut into quarters
        log_Problem("%s: missing, a single pixel, or lower than it is wide", name.c_str());
        main_AddMissionError(2, "Polytrn", "blendermap");
        return false;
    }
    bool hasPavement = !polytrn_Desc.detailMapPaved.empty();
    std::for_each_n(image.pixels.get(), image.width * image.width,
                    [=](uint32_t& p) { p = NormalizeWeights(p, hasPavement); });
    CreateQuarters(polytrn_Textures.blends, "DBlendmap", image.pixels.get(), image.width, QUARTER_FLAGS);
    return true;
}

// The mean of 4 x 4 metres; what lies under water is tinted blue.
static void MakeCoarseColours() {
    constexpr int SIDE = GROUND_SIDE / 4;
    polytrn.coarseColours.assign(SIDE * SIDE, 0);
    int water = static_cast<int>(envState.waterLevel >> 8);   // in samples
    for (int row = 0; row < SIDE; ++row)
        for (int column = 0; column < SIDE; ++column) {
            uint32_t sum[3] = {};
            for (int i = 0; i < 16; ++i) {
                uint32_t pixel = polytrn.colours[(4 * row + i / 4) * GROUND_SIDE + 4 * column + i % 4];
                bool dry = polytrn.heights[4 * row * GROUND_SIDE + 4 * column + i / 4] > water;
                for (int c = 0; c < 3; ++c) {
                    uint32_t channel = pixel >> (8 * c) & 255;
                    sum[c] += dry ? channel : channel / 4 + (c == 0 ? 48 : 32);
                }
            }
            for (int c = 0; c < 3; ++c)
                polytrn.coarseColours[row * SIDE + column] |=
                    std::min(255u, sum[c] * (polytrn.tint >> (8 * c) & 255) >> 12) << (8 * c);
        }
}

static bool LoadColourMap() {
    const std::string& name = polytrn_Desc.colorMap;
    GImageRecord image;
    if (!Import(&image, name) || image.width != image.height || image.width < GROUND_SIDE) {
        log_Problem("%s: missing, not square or smaller than %d", name.c_str(), GROUND_SIDE);
        main_AddMissionError(file_ExistsAny(name) ? 1 : 2, "Polytrn", file_ExistsAny(name) ? "colortga" : "colormap");
        return false;
    }
    polytrn_Checks.colours += SumFirstHalf(image);
    CreateQuarters(polytrn_Textures.normals, "TrnNMap", lod_GetNormals().data(), GROUND_SIDE, QUARTER_FLAGS);
    CreateQuarters(polytrn_Textures.colours, "Colormap", image.pixels.get(), image.width, QUARTER_FLAGS);

    ResampleImage32(&image, GROUND_SIDE, GROUND_SIDE);
    polytrn.colours.assign(image.pixels.get(), image.pixels.get() + GROUND_SIDE * GROUND_SIDE);
    for (uint32_t& pixel : polytrn.colours) {
        uint32_t alpha = pixel >> 24, lit = pixel & 0xff000000;
        for (int shift : {0, 8, 16}) lit |= ((pixel >> shift & 255) * alpha >> 8) << shift;
        pixel = lit;
    }
    MakeCoarseColours();
    return true;
}

static void MakeDepthTexture() {
    constexpr int SIDE = GROUND_SIDE / 4;
    std::vector<uint32_t> pixels;
    for (int row = 0; row < GROUND_SIDE; row += 4)
        for (int column = 0; column < GROUND_SIDE; column += 4) {
            const uint16_t* s = &polytrn.heights[row * GROUND_SIDE + column];
            uint32_t sum = s[0] + s[2] + s[2 * GROUND_SIDE] + s[2 * GROUND_SIDE + 2];
            pixels.push_back((sum << 14 & 0xff000000) | 0xffffff);
        }
    polytrn_Textures.depths = Ghw::CreateTexture("depthspin", pixels.data(), PIXELS_A8R8G8B8, SIDE, SIDE, 0);
}

// --- What lies on the ground

static void LoadTileStrip() {
    TerrainTextures& t = polytrn_Textures;
    GImageRecord image;
    if (!Import(&image, polytrn_Desc.tileStrip)) return;
    polytrn_Checks.strip = SumFirstHalf(image);
    t.strip =
        Ghw::CreateTexture("tilestrip", image.pixels.get(), PIXELS_A8R8G8B8, image.width, image.height, TEX_CLAMP);
    t.stripMaterial = Ghw::CreateMaterial(t.strip, MODE_COLOR_PRODUCT | MODE_ALPHA_TEXTURE | MODE_BLENDED);
    t.stripColumns = std::max(1, image.width / 64);
}

static void LoadScorches() {
    static constexpr const char* NAMES[] = {"trscrch1.tga", "trscrch2.tga", "trscrch3.tga", "", "qburn01.tga"};
    for (int i = 0; i < 5; ++i)
        if (GTexture* texture = LoadDetail(NAMES[i], "", TEX_CLAMP | TEX_MIPPED))
            polytrn_Textures.scorches[i] = Ghw::CreateMaterial(texture, MODE_COLOR_PRODUCT | MODE_ALPHA_VERTEX |
                                                                            MODE_MULTIPLIED_2X | MODE_OVER_ALL);
}

// --- What paints the tiles' pictures

static void CreatePainters() {
    constexpr int FLAT = MODE_OVER_ALL | MODE_NO_CULL;
    polytrn_Textures.paintColour = Ghw::CreateSlotMaterial(SLOT_TILE, MODE_COLOR_PRODUCT | FLAT);
    GhwStageSetup dot{};   // in all channels; the caller writes only alpha
    dot.count = 1;
    dot.blend = {BLEND_ONE, BLEND_ZERO, 0};
    dot.stage[0] = {TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, TOP_DOTPRODUCT3, 0, TA_TEXTURE, TA_DIFFUSE, 0};
    polytrn_Textures.paintSunlight = Ghw::CreateCustomSlotMaterial(SLOT_NORMALS, 0, 0, 0, &dot, FLAT);
    GhwStageSetup copy = dot;
    constexpr const char* TEXT = "vec4 pixel() { return vec4(0.0, 0.0, 0.0, texture(s0, coord[0].xy).b); }";
    if (Ghw::CreateShader(GpuShaderKind::Pixel, TEXT, &copy.pixelShader, "shadow shader"))
        polytrn_Textures.paintShadows = Ghw::CreateCustomSlotMaterial(SLOT_TILE, 0, 0, 0, &copy, FLAT);
}

// Tints the map where the ground lies a metre and more below the vertex's alpha, both in metres.
static GMaterial* CreateMapWater(GTexture* depths) {
    GhwStageSetup setup{};
    setup.count = 1;
    setup.blend = {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1};
    constexpr const char* TEXT = R"(
vec4 pixel() {
    float deep = diffuse.a - texture(s0, coord[0].xy).a;
    return vec4(diffuse.rgb, clamp(deep * 255.0 - 1.0, 0.0, 0.4));
}
)";
    if (!Ghw::CreateShader(GpuShaderKind::Pixel, TEXT, &setup.pixelShader, "map shader")) return nullptr;
    return Ghw::CreateCustomMaterial1(depths, &setup, 0);
}

// --- Life

void polytrn_FreeTextures() {
    TerrainTextures& t = polytrn_Textures;
    auto freeMaterial = [](GMaterial* material) {
        if (!material) return;
        if (!material->usesSlots) Ghw::FreeTexture(material->texture[0]);
        Ghw::FreeMaterial(material);
    };
    for (auto& materials : tileMaterials)
        for (GMaterial*& material : materials) freeMaterial(material), material = nullptr;
    for (auto& materials : lampMaterials)
        for (GMaterial*& material : materials) freeMaterial(material), material = nullptr;
    for (GMaterial* material : t.scorches) freeMaterial(material);
    for (GMaterial* material : t.maps) Ghw::FreeMaterial(material);
    for (GMaterial* material : {t.stripMaterial, t.paintColour, t.paintSunlight, t.paintShadows})
        Ghw::FreeMaterial(material);
    Ghw::FreeMaterial(t.mapDepths);
    for (auto* quarters : {&t.colours, &t.normals, &t.blends})
        for (GTexture* texture : *quarters) Ghw::FreeTexture(texture);
    for (GTexture* texture : {t.details[0], t.details[1], t.details[2], t.detail2, t.farDetail, t.depths, t.strip})
        Ghw::FreeTexture(texture);
    t = {};
}

void polytrn_LoadTextures() {
    polytrn_FreeTextures();
    polytrn_ResetDetailCache();
    polytrn_Checks = {0, 0, 0, static_cast<uint32_t>(polytrn_Desc.scale)};
    if (polytrn.heights.empty() || !Ghw::GetDevice()) return;

    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    bool coloured = caps.flags & CAPS_PIXEL_SHADERS_14 && polytrn_Options.textures > 1;
    LoadDetails(coloured ? 2 : 1);
    if (!LoadBlendMap() || !LoadColourMap()) return;
    lod_SpreadDetails();
    MakeDepthTexture();
    TerrainTextures& t = polytrn_Textures;
    for (int i = 0; i < 4; ++i) t.maps[i] = Ghw::CreateMaterial(t.colours[i], MODE_COLOR_PRODUCT);
    t.mapDepths = CreateMapWater(t.depths);
    CreatePainters();
    LoadScorches();
    LoadTileStrip();
    for (int clipped : {0, 1})
        for (size_t i = 0; i < std::size(SHADERS); ++i)
            tileMaterials[clipped][i] = CreateTileMaterial(SHADERS[i], clipped, /*lamps=*/0);
    for (bool colours : {false, true})
        for (size_t i = 0; i < TILE_LAMPS; ++i)
            lampMaterials[colours][i] =
                CreateTileMaterial({.blend = true, .colours = colours}, /*clipped=*/false, /*lamps=*/i + 1);
}
