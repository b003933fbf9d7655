// What scopes, binoculars and night vision are drawn with: targets, materials and overlay pictures.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/image/image.h"
#include "gfx/image/tiledimage.h"
#include "gfx/variants/variants.h"
#include "render/optics/optics.h"
#include "render/optics/record.h"
#include "render/screen/screen.h"
#include <algorithm>
#include <bit>
#include <utility>

OpticsState optics;

void optics_Init() {
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    optics.shaders = caps.flags & CAPS_PIXEL_SHADERS;
    // A graphics card draws it as fine as the screen is.
    bool card = optics.shaders && !Ghw::IsSoftware();
    auto lines = static_cast<unsigned>(std::clamp(scr_Main.height, 512, 2048));
    optics.width = card ? static_cast<int>(std::bit_ceil(lines)) : 512;
    optics.height = optics.shaders ? optics.width : 256;
}

void optics_CreateTargets() {
    optics_DestroyTargets();
    if (!Ghw::GetDevice()) return;
    optics.picture = Ghw::CreateTarget(optics.width, optics.height);
    optics.afterglow = Ghw::CreateTarget(GLOW_WIDTH, optics.GlowHeight());
    optics.rim = Ghw::CreateTarget(64, 16);
    optics.picture->SetFlags(TEX_CLAMP);
    optics.afterglow->SetFlags(TEX_CLAMP);
}

void optics_DestroyTargets() {
    for (GTexRT** target : {&optics.picture, &optics.afterglow, &optics.rim})
        if (GTexRT* old = std::exchange(*target, nullptr)) Ghw::FreeTarget(old);
}

// --- Materials. Colours stay within 0 and 1 from step to step, as the looks were made for.

static constexpr char BRIGHTNESS[] = R"(
vec4 pixel() {
    float light = dot(texture(s0, coord[0].xy).rgb, vec3(0.3, 0.6, 0.1));
    return clamp(light * diffuse * 4.0, 0.0, 1.0);
}
)";

static constexpr char NIGHT[] = R"(
vec4 pixel() {
    float light = min(dot(texture(s0, coord[0].xy).rgb, vec3(0.5, 1.0, 0.5)), 1.0);
    return vec4(0.2 * light, 0.9 * light + 0.2, 0.2 * light, 1.0);
}
)";

// Each tap counts by its square: what is dim leaves no trail.
static constexpr char AFTERGLOW[] = R"(
vec3 addSquare(vec3 sum, vec4 tap) { return min(sum + tap.rgb * tap.rgb, 1.0); }

vec4 pixel() {
    vec3 sum = vec3(0.0);
    sum = addSquare(sum, texture(s0, coord[0].xy));
    sum = addSquare(sum, texture(s1, coord[1].xy));
    sum = addSquare(sum, texture(s2, coord[2].xy));
    sum = addSquare(sum, texture(s3, coord[3].xy));
    float light = max(dot(sum, vec3(0.3, 0.6, 0.1)) - 0.15, 0.0);
    return vec4(light * vec3(0.2, 0.6, 0.2), 0.16);
}
)";

static GMaterial* CreateShaded(const char* shader, GhwBlend blend) {
    GhwStageSetup setup{};
    setup.blend = blend;
    if (!Ghw::CreateShader(GpuShaderKind::Pixel, shader, &setup.pixelShader, "optics")) return nullptr;
    return Ghw::CreateCustomSlotMaterial(OPTICS_SLOT, OPTICS_SLOT, OPTICS_SLOT, OPTICS_SLOT, &setup, MODE_NO_CULL);
}

// For adapters without shaders: adds the picture's brightness, squared if there are stages enough, as green light.
static GMaterial* CreateSimpleNight() {
    constexpr GhwStage DOT{TOP_DOTPRODUCT3, 0, TA_TEXTURE, TA_TFACTOR, TOP_DOTPRODUCT3, 0, TA_TEXTURE, TA_TFACTOR, 0};
    constexpr GhwStage SQUARE{TOP_SELECTARG2, 0, TA_CURRENT, TA_CURRENT, TOP_MODULATE, 0, TA_CURRENT, TA_CURRENT, 0};
    constexpr GhwStage TEXTURE_SQUARE{TOP_SELECTARG2, 0,          TA_TEXTURE, TA_DIFFUSE, TOP_MODULATE, 0,
                                      TA_TEXTURE,     TA_TEXTURE, 0};
    constexpr GhwStage TINT{TOP_SELECTARG2, 0, TA_DIFFUSE, TA_CURRENT, TOP_MODULATE4X, 0, TA_DIFFUSE, TA_CURRENT, 0};
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    optics.noDot3 = !Ghw::HasDot3();
    bool three = !optics.noDot3 && caps.maxTextures >= 3;
    GhwStageSetup setup{};
    setup.count = three ? 3 : 2;
    setup.blend = {BLEND_ONE, BLEND_ONE, 1};
    if (!three && !optics.noDot3) setup.blend.source = BLEND_SRCALPHA;
    GhwStage* stage = setup.stage;
    *stage++ = optics.noDot3 ? TEXTURE_SQUARE : DOT;
    if (three) *stage++ = SQUARE;
    *stage = TINT;
    return Ghw::CreateCustomSlotMaterial(OPTICS_SLOT, OPTICS_SLOT, OPTICS_SLOT, OPTICS_SLOT, &setup, MODE_NO_CULL);
}

static void LoadOverlay(OverlayPicture* out, const char* file) {
    out->texture = gsys_LoadTexture(file, 0, TEX_TRUE_COLOR);
    out->material = out->texture
                        ? Ghw::CreateMaterialTC(out->texture, MODE_COLOR_TEXTURE | MODE_ALPHA_TEXTURE | MODE_BLENDED)
                        : nullptr;
}

static GImage* LoadScale() {
    GImageRecord strip;
    if (ImportTGAFromPff32(&strip, "NVGScale.tga") != 0) return nullptr;
    GImage* image = Ghw::CreateImage();
    image->InitFrames(strip.pixels.get(), strip.width, strip.height, strip.width,
                      MODE_COLOR_TEXTURE | MODE_ADDED | MODE_OVER_ALL, TEX_TRUE_COLOR | TEX_POINT);
    return image;
}

void optics_LoadMedia() {
    optics_FreeMedia();
    if (!Ghw::GetDevice()) return;
    if (optics.shaders) {
        optics.rimStrip = CreateShaded(BRIGHTNESS, {BLEND_ONE, BLEND_ZERO, 0});
        optics.night = CreateShaded(NIGHT, {BLEND_ONE, BLEND_ZERO, 0});
        optics.glow = CreateShaded(AFTERGLOW, {BLEND_ONE, BLEND_INVSRCALPHA, 1});
    } else {
        optics.rimStrip = Ghw::CreateSlotMaterial2TC(
            OPTICS_SLOT, OPTICS_SLOT, MODE_COLOR_PRODUCT | MODE_ALPHA_VERTEX | MODE_BLENDED | MODE_NO_CULL,
            COMBINE_PRODUCT);
        optics.night = CreateSimpleNight();
    }
    optics.add = Ghw::CreateSlotMaterialTC(OPTICS_SLOT, MODE_COLOR_PRODUCT | MODE_ADDED);
    optics.ring =
        Ghw::CreateSlotMaterial2TC(OPTICS_SLOT, OPTICS_SLOT, MODE_COLOR_PRODUCT | MODE_NO_CULL, COMBINE_PRODUCT);
    LoadOverlay(&optics.binoculars, "Binoculr.tga");
    LoadOverlay(&optics.binocularCross, "BinoCH.tga");
    LoadOverlay(&optics.goggles, "NVG.tga");
    optics.scale = LoadScale();
}

void optics_FreeMedia() {
    auto free = [](GMaterial** material) {
        if (GMaterial* old = std::exchange(*material, nullptr)) Ghw::FreeMaterial(old);
    };
    for (GMaterial** material : {&optics.rimStrip, &optics.night, &optics.glow, &optics.add, &optics.ring})
        free(material);
    for (OverlayPicture* overlay : {&optics.binoculars, &optics.binocularCross, &optics.goggles}) {
        free(&overlay->material);
        if (GTex2D* texture = std::exchange(overlay->texture, nullptr)) Ghw::FreeTexture(texture);
    }
    if (GImage* scale = std::exchange(optics.scale, nullptr)) Ghw::FreeImage(scale);
}
