// The hardware layer's textures, targets and buffers.
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/ghw/resource/cube.h"
#include "gfx/ghw/resource/target.h"

namespace {

using Pixels = std::vector<uint32_t>;

// Checks how textures, render targets, cubes and buffers are made, loaded, shrunk, read back and
// counted in bytes. Make and Dds supply the input: a plain grey image for CreateTexture, or a DDS
// file in memory with a chain of levels in one colour. Tests call Start before they touch the
// device, then change Ghw::device.quirks, gpu.deviceFormat or gpu.results to make the adapter
// poorer or have it refuse. Textures made by name live in one shared registry, so a test must free
// one or choose another name before it can expect a new one.
struct GhwTextures : GhwTest {
    // With the default name, a second call returns the texture that already exists and ignores the
    // new size and flags, unless the first has been freed.
    GTex2D* Make(int width, int height, uint32_t flags, const char* name = "t") {
        Pixels pixels(static_cast<size_t>(width * height), 0xff808080);
        return Ghw::CreateTexture(name, pixels.data(), PIXELS_A8R8G8B8, width, height, flags);
    }
    static Bytes Dds(GpuFormat format, int width, int height, int levels, uint32_t color) {
        GpuImageFile image{format, width, height, 1, {{}}};
        for (int i = 0; i < levels; ++i) {
            // Each edge is halved per level but never falls below 1: 32 by 16 with six levels ends
            // in 2 by 1 and 1 by 1.
            GpuPixels level = gpu_NewPixels(FMT_A8R8G8B8, std::max(1, width >> i), std::max(1, height >> i));
            // The lowest byte of the colour comes first, so the bytes lie in memory as blue,
            // green, red, alpha.
            for (size_t b = 0; b < level.bytes.size(); ++b) level.bytes[b] = static_cast<uint8_t>(color >> (b % 4 * 8));
            image.faces[0].push_back(gpu_ConvertPixels(level, format));
        }
        Bytes file = gpu_WriteDds(image);
        // After a header of 128 bytes come blocks of 16, whose first eight bytes are alpha: two
        // end points and six bytes of indices. Index 0 picks the first end point, so every texel
        // keeps 255, and the colour half is not touched.
        if (format == FMT_DXT5 && color >> 24 == 255)   // both end points 255, as most tools write opaque blocks
            for (size_t i = 128; i < file.size(); i += 16)
                file[i] = file[i + 1] = 255, std::fill_n(&file[i + 2], 6, uint8_t{0});
        return file;
    }
};

TEST_F(GhwTextures, SizesFormatsAndLevels) {
    ASSERT_EQ(Start(), 0);
    struct {
        int width, height;
        uint32_t flags;
        int storedWidth, storedHeight, levels;
        GpuFormat format;
    } cases[] = {
        {256, 256, 0, 256, 256, 7, FMT_A8R8G8B8},
        {1024, 512, TEX_MAX_512 | TEX_HALF, 256, 128, 6, FMT_A8R8G8B8},
        {64, 64, TEX_HALF | TEX_QUARTER, 16, 16, 3, FMT_A8R8G8B8},
        {64, 64, TEX_ONE_LEVEL | TEX_THREE_LEVELS, 64, 64, 1, FMT_A8R8G8B8},
        {64, 64, TEX_THREE_LEVELS, 64, 64, 3, FMT_A8R8G8B8},
        {64, 1, TEX_QUARTER, 16, 1, 5, FMT_A8R8G8B8},   // an edge of 1 stays and asks for the whole chain
        {5, 3, TEX_HALF, 2, 1, 2, FMT_A8R8G8B8},
        {64, 64, TEX_COMPRESS, 64, 64, 5, FMT_DXT5},
        {64, 64, TEX_COMPRESS | TEX_OPAQUE, 64, 64, 5, FMT_DXT1},
        {64, 64, TEX_COMPRESS_FINE | TEX_OPAQUE, 64, 64, 5, FMT_DXT1},
    };
    // The chain normally ends when the shorter edge reaches 4: 256 gives 7 levels, 64 gives 5.
    // 1024 by 512 is first cut to 512 by 256, then halved to 256 by 128, which leaves 6. A quarter
    // wins over a half, and one level over three.
    for (auto& c : cases) {
        GTex2D* t = Make(c.width, c.height, c.flags);
        ASSERT_NE(t, nullptr);
        EXPECT_EQ(t->width, c.storedWidth) << std::hex << c.flags;
        EXPECT_EQ(t->height, c.storedHeight);
        EXPECT_EQ(t->texture->info.levels, c.levels) << std::hex << c.flags;
        EXPECT_EQ(t->format, c.format);
        EXPECT_EQ(Ghw::GetStat(Ghw::STAT_TEXTURES), Ghw::TextureBytes(t->width, t->height, t->format));
        // Every case uses the name "t", so without this the next one would get the old texture
        // back, and the byte count would not be that of a single texture.
        Ghw::FreeTexture(t);
        EXPECT_EQ(Ghw::GetStat(Ghw::STAT_TEXTURES), 0);
    }
    // With this quirk the fine variant goes to DXT5 although the image is opaque. New names are
    // needed for a new texture to be made.
    Ghw::device.quirks.coarseDxt1 = true;
    EXPECT_EQ(Make(64, 64, TEX_COMPRESS_FINE | TEX_OPAQUE, "fine")->format, FMT_DXT5);
    Ghw::device.quirks.dxt5 = false;
    EXPECT_EQ(Make(64, 64, TEX_COMPRESS, "plain")->format, FMT_A8R8G8B8);
}

TEST_F(GhwTextures, NamesAreIdentities) {
    ASSERT_EQ(Start(), 0);
    GTex2D* t = Make(8, 8, 0, "Sand.tga");
    // Names are compared without regard to case, and the first texture wins: the request for 64 by
    // 64 returns the one of 8 by 8.
    EXPECT_EQ(Make(64, 64, 0, "SAND.TGA"), t);
    EXPECT_EQ(t->width, 8);
    int serial = t->serial, count = Ghw::CountObjects(KIND_TEXTURE);
    Ghw::FreeTexture(Make(8, 8, 0, "other"));
    EXPECT_EQ(Ghw::CountObjects(KIND_TEXTURE), count);
    // Serial numbers are not handed out again: "other" used serial + 1 and is already freed, so
    // "third" gets serial + 2.
    EXPECT_EQ(Make(8, 8, 0, "third")->serial, serial + 2);
    GMaterial* other = Ghw::CreateMaterial(nullptr, 0x600);
    int w, h;
    EXPECT_EQ(Ghw::GetTextureSize(other, &w, &h), GHW_BAD_OBJECT);
    EXPECT_EQ(Ghw::FreeTexture(nullptr), GHW_BAD_OBJECT);
    // A material passed to FreeTexture yields 0, unlike null, but is not destroyed; FreeMaterial
    // still finds it.
    EXPECT_EQ(Ghw::FreeTexture(other), 0);
    EXPECT_EQ(Ghw::FreeMaterial(other), 0);   // it was left alone

    // A failed creation must also take the name out of the registry, or later requests would find
    // an object without a texture. An empty texture is still returned while the device refuses.
    gpu.results["CreateTexture"] = GPU_FAILED;
    EXPECT_EQ(Make(8, 8, 0, "refused"), nullptr);
    EXPECT_EQ(Ghw::FindTexture("refused"), nullptr);
    EXPECT_NE(Make(8, 8, TEX_EMPTY, "empty"), nullptr);
}

TEST_F(GhwTextures, LevelsReadBack) {
    ASSERT_EQ(Start(), 0);
    Pixels pixels(64 * 32);
    // Columns alternate between blue 255 and 4, so each texel of the next level averages to 129.5;
    // the tolerance allows rounding either way.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = i % 2 ? 0xff0000ff : 0xff000004;
    GTex2D* t = Ghw::CreateTexture("t", pixels.data(), 1, 64, 32, 0);
    // Level 1 is 32 by 16. The extra element holds 7 to show that nothing is written past the end.
    Pixels half(32 * 16 + 1, 7);
    EXPECT_EQ(Ghw::ReadTextureLevel(t, half.data(), 1), 0);
    EXPECT_EQ(half[32 * 16], 7u);
    EXPECT_NEAR(static_cast<double>(half[0] & 255), 129.5, 1);
    std::fill(pixels.begin(), pixels.end(), 0x11223344);
    EXPECT_EQ(Ghw::UpdateTexture(t, pixels.data()), 0);
    // Reading level 1 rather than 0 proves that an update also renews the smaller levels.
    Ghw::ReadTextureLevel(t, half.data(), 1);
    EXPECT_EQ(half[100], 0x11223344u);

    // With an odd width the last column is dropped: the bytes of the first two texels average to
    // 3, 4, 5 and 6, and the 0xffffffff has no influence.
    uint32_t odd[3] = {0x04030201, 0x08070605, 0xffffffff}, out;
    Ghw::HalveImage32(&out, odd, 3, 1);
    EXPECT_EQ(out, 0x06050403u);
}

TEST_F(GhwTextures, BlendedLevelsFadeFromOneImageToTheOther) {
    ASSERT_EQ(Start(), 0);
    Pixels a(32 * 32, 0x40ff0000), b(32 * 32, 0xff0000ff);
    GTex2D t("blended");
    ASSERT_EQ(t.CreateBlended(a.data(), 1, 32, 32, 0, b.data()), 0);
    ASSERT_EQ(t.texture->info.levels, 4);
    for (int level = 0; level < 4; ++level) {
        // The share of the second image in 256ths: 0, 80, 160, 240. At level 1 red is 255 * 176 /
        // 256 = 175 and blue 255 * 80 / 256 = 79. Alpha stays 0x40 throughout, that of the first
        // image, although the second has 0xff.
        int mix = level * 80;
        Pixels out(32 * 32);
        t.ReadLevel(out.data(), level);
        EXPECT_EQ(out[0], 0x40000000u | static_cast<uint32_t>(255 * (256 - mix) / 256) << 16 |
                              static_cast<uint32_t>(255 * mix / 256));
    }
}

TEST_F(GhwTextures, FilesInMemory) {
    ASSERT_EQ(Start(), 0);
    struct {
        GpuFormat file;
        uint32_t color, flags;
        bool dxt;   // the adapter's
        int width, levels;
        GpuFormat stored;
    } cases[] = {
        {FMT_DXT5, 0xffff0000, 0, true, 32, 6, FMT_DXT1},   // opaque: half the memory
        {FMT_DXT5, 0x80ff0000, 0, true, 32, 6, FMT_DXT5},
        {FMT_DXT5, 0x80ff0000, TEX_QUARTER, true, 8, 4, FMT_DXT5},
        {FMT_DXT5, 0x80ff0000, TEX_HALF, false, 16, 5, FMT_A8R8G8B8},
        {FMT_A8R8G8B8, 0x80ff0000, TEX_HALF | TEX_MAX_128, true, 16, 5, FMT_A8R8G8B8},
    };
    int i = 0;
    for (auto& c : cases) {
        // Without DXT support the loader has to unpack the blocks, so a DXT5 file ends up as
        // A8R8G8B8.
        Ghw::device.quirks.dxt1 = Ghw::device.quirks.dxt3 = Ghw::device.quirks.dxt5 = c.dxt;
        // The file holds all six levels. Smaller sizes come from leaving out the largest ones: a
        // half starts at 16 wide with five left, a quarter at 8 wide with four.
        Bytes file = Dds(c.file, 32, 16, 6, c.color);
        // Each case needs its own name, or the texture of the case before would be returned.
        GTex2D* t = Ghw::LoadTextureFromMemory(std::to_string(++i), file.data(), file.size(), TEX_AS_FILE | c.flags);
        ASSERT_NE(t, nullptr) << i;
        EXPECT_EQ(t->width, c.width) << i;
        EXPECT_EQ(t->texture->info.levels, c.levels) << i;
        EXPECT_EQ(t->format, c.stored) << i;
        Pixels out(32 * 16);
        t->ReadLevel(out.data(), 0);
        EXPECT_EQ(out[0], c.color | (c.stored == FMT_DXT1 ? 0xff000000 : 0)) << i;
    }
    Ghw::device.quirks.dxt1 = Ghw::device.quirks.dxt3 = Ghw::device.quirks.dxt5 = true;
    // Nothing smaller in the file: it is taken as it is.
    Bytes single = Dds(FMT_A8R8G8B8, 32, 16, 1, 0xff123456);
    GTex2D* whole = Ghw::LoadTextureFromMemory("single", single.data(), single.size(), TEX_AS_FILE | TEX_QUARTER);
    ASSERT_NE(whole, nullptr);
    EXPECT_EQ(whole->width, 32);
    EXPECT_EQ(Ghw::LoadTextureFromMemory("broken", "DDS ", 4, TEX_AS_FILE), nullptr);
    // A missing file still yields an object, only without a texture inside, whereas broken data in
    // memory yields null. Callers have to check for both.
    GTex2D* missing = Ghw::LoadTexture("no such file.dds", 0);
    EXPECT_FALSE(missing->texture);
}

TEST_F(GhwTextures, OpaqueBlocksKeepTheirColoursWhenTheyBecomeDxt1) {
    // Eight by four pixels make two blocks, at bytes 128 and 144. Start is not needed, since the
    // conversion works on the bytes alone.
    Bytes file = Dds(FMT_DXT5, 8, 4, 1, 0xffffffff);
    // First end point black, second white, all four indices: DXT1 would read this order as "with transparency".
    uint8_t block[16] = {255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0xff, 0xff, 0xe4, 0xe4, 0xe4, 0xe4};
    std::copy_n(block, 16, file.begin() + 128);
    // With equal ends no order gives four colours: DXT1 reads index 3 as transparent black. The
    // comparison below includes alpha and would show it.
    block[10] = block[11] = 0;   // both ends black
    std::copy_n(block, 16, file.begin() + 144);
    GpuImageFile before, after;
    ASSERT_TRUE(gpu_ReadImageFile(file, &before));
    Bytes cut(file.begin(), file.end() - 1);
    // One byte short of a full file gives 0, meaning not converted; 1 means converted in place.
    EXPECT_EQ(Ghw::ReduceDXT5ToDXT1(cut.data(), cut.size()), 0);
    ASSERT_EQ(Ghw::ReduceDXT5ToDXT1(file.data(), file.size()), 1);
    // The vector keeps its old length, so the reader has to accept the bytes left over behind the
    // smaller picture.
    ASSERT_TRUE(gpu_ReadImageFile(file, &after));
    EXPECT_EQ(after.format, FMT_DXT1);
    EXPECT_EQ(gpu_ConvertPixels(before.faces[0][0], FMT_A8R8G8B8).bytes,
              gpu_ConvertPixels(after.faces[0][0], FMT_A8R8G8B8).bytes);
}

TEST_F(GhwTextures, VolumesAndTheLeakReport) {
    ASSERT_EQ(Start(), 0);
    Bytes pixels(64 * 64 * 64, 9);
    auto* volume = new GTex3D("horizon");
    volume->CreateFromPixels(pixels.data(), PIXELS_L8, 64, 64, 64, 0);
    EXPECT_EQ(volume->texture->info.levels, 4);
    // Creating again replaces the old volume, and its bytes must leave the statistic: what remains
    // is 4 * 4 * 4 texels of one byte, 64.
    volume->CreateFromPixels(pixels.data(), PIXELS_L8, 4, 4, 4, 0);
    EXPECT_EQ(volume->texture->info.levels, 1);
    EXPECT_EQ(Ghw::GetStat(Ghw::STAT_TEXTURES), 64);
    // NewLog returns what was logged since its last call, so this one discards the earlier text
    // and the next starts with the report of Shutdown.
    NewLog();
    Ghw::Shutdown();
    EXPECT_EQ(NewLog().find("1 <Unknown> objects remaining\n"), 0u);
    // The object outlives Shutdown and can still be freed afterwards, which then leaves the report
    // empty.
    EXPECT_EQ(Ghw::FreeTexture(volume), 0);
    Ghw::ReportObjects();
    EXPECT_EQ(NewLog(), "All objects have been deallocated\n");
}

TEST_F(GhwTextures, BytesOfAFrameCountEachTextureOnce) {
    ASSERT_EQ(Start(), 0);
    Ghw::device.framesPresented = 5;
    GTex2D* t = Make(8, 8, TEX_COMPRESS);
    t->Select(0);
    t->Select(1);
    // Selected on two stages, but counted once: 8 * 8 * 4 = 256 bytes at 32 bits, and as DXT5 four
    // blocks of 16, or 64 bytes.
    EXPECT_EQ(Ghw::GetStat(Ghw::STAT_FRAME_BYTES32), 256);
    EXPECT_EQ(Ghw::GetStat(Ghw::STAT_FRAME_BYTES), 64);
    EXPECT_EQ(Ghw::GetStat(2), 0);
}

// ---- Targets ----

TEST_F(GhwTextures, TargetsAndWhatTheyClear) {
    ASSERT_EQ(Start(), 0);
    GpuSurface back = Ghw::GetDevice()->GetRenderTarget();
    GTexRT* deep = Ghw::CreateTarget(64, 32);
    GTexRT* flat = Ghw::CreateTargetEx(16, 16, false);
    EXPECT_EQ(Ghw::SelectTarget(deep, KEEP_COLOR, 1), 0);
    // The colour is to be kept, so only depth is cleared. The viewport follows the size of the
    // target and goes back to the screen's on deselecting.
    EXPECT_EQ(gpu.Count("Clear", {CLEAR_ZBUFFER}), 1);
    EXPECT_EQ(gpu.states.viewport, (GpuViewport{0, 0, 64, 32, 0, 1}));
    EXPECT_EQ(Ghw::DeselectTarget(deep), 0);
    EXPECT_EQ(Ghw::GetDevice()->GetRenderTarget(), back);
    EXPECT_EQ(gpu.states.viewport.width, 640);
    gpu.Forget();
    Ghw::SelectTarget(flat, KEEP_COLOR, 1);
    // Without a depth buffer and with the colour kept there is nothing to clear. Depth testing is
    // switched off while this target is selected and must come back afterwards.
    EXPECT_EQ(gpu.Count("Clear"), 0);
    EXPECT_EQ(gpu.states.render[RS_ZENABLE], 0u);
    Ghw::DeselectTarget(flat);
    EXPECT_EQ(gpu.states.render[RS_ZENABLE], 1u);

    // Inside a save, nobody returns to the back buffer before its end.
    Ghw::SaveRenderTarget();
    Ghw::SelectTarget(flat, 0, 1);
    Ghw::DeselectTarget(flat);
    Ghw::SelectTarget(deep, 0, 1);
    // The target before had no depth buffer and switched the test off; selecting one that has it
    // must switch it on again.
    EXPECT_EQ(gpu.states.render[RS_ZENABLE], 1u);
    Ghw::DeselectTarget(deep);
    EXPECT_EQ(Ghw::GetDevice()->GetRenderTarget().texture, deep->texture);
    EXPECT_EQ(Ghw::RestoreRenderTarget(), 0);
    EXPECT_EQ(Ghw::GetDevice()->GetRenderTarget(), back);

    Pixels out(5, 7);
    EXPECT_EQ(flat->GetSnapshot(nullptr, out.data(), 4, 1), 0);
    // The target has 256 pixels, but only four are written; the last element keeps its 7.
    EXPECT_EQ(out, (Pixels{0, 0, 0, 0, 7}));
    flat->ReleaseSurfaces();
    EXPECT_EQ(Ghw::SelectTarget(flat, 0, 1), GHW_FAILED);
    // This destroys the target objects as well, so deep and flat must not be used after it.
    GTexRT::DestroyAll();
    EXPECT_EQ(Ghw::GetStat(Ghw::STAT_TARGETS), 0);
}

TEST_F(GhwTextures, TargetFormatsAndTheirDepth) {
    ASSERT_EQ(Start(), 0);
    GTexRT half(8, 8, PIXELS_R16F, true), like(8, 8, 0, true);
    EXPECT_EQ(half.CreateSurfaces(), 0);
    // The depth format follows the size of the colour format: 16 bits of colour get D16, 32 bits
    // get D24S8.
    EXPECT_EQ(half.depthSurface.Format(), FMT_D16);
    EXPECT_EQ(like.CreateSurfaces(), 0);
    EXPECT_EQ(like.texture->info.format, FMT_A8R8G8B8);   // of the back buffer, with alpha
    EXPECT_EQ(like.depthSurface.Format(), FMT_D24S8);
    // Only A8R8G8B8 is accepted now, so the R16F target has to fall back to it. Depth formats are
    // refused too, which is why just the colour format is checked.
    gpu.deviceFormat = [](uint32_t, uint32_t, uint32_t format) { return format == FMT_A8R8G8B8; };
    half.CreateSurfaces();
    EXPECT_EQ(half.texture->info.format, FMT_A8R8G8B8);
    gpu.results["CreateTexture"] = GPU_FAILED;
    EXPECT_EQ(half.CreateSurfaces(), TARGET_NO_TEXTURE);
}

// ---- Cubes ----

TEST_F(GhwTextures, CubeFacesAndWhatFillsThem) {
    ASSERT_EQ(Start(), 0);
    GTexCube cube(8, PIXELS_A8R8G8B8, true);
    ASSERT_EQ(cube.CreateSurfaces(), 0);
    // Rows are found by the pitch, not the width. The top byte is widened to unsigned before the
    // shift, because shifting it as an int could overflow.
    auto texel = [&](int face, int column, int row) {
        GpuPixels p;
        Ghw::GetDevice()->ReadSurface({cube.texture, face, 0}, &p);
        const uint8_t* at = &p.bytes[static_cast<size_t>(row * p.pitch + column * 4)];
        return static_cast<uint32_t>(at[0] | at[1] << 8 | at[2] << 16) | static_cast<uint32_t>(at[3]) << 24;
    };
    // Directions are stored as v * 127.5 + 128, so 0 becomes 128 and -1 becomes 0. Texel (4, 4) of
    // an edge of 8 lies exactly on the axis of its face; the faces run +x, -x, +y, -y, +z, -z.
    cube.FillNormalizer();
    EXPECT_EQ(texel(0, 4, 4), 0xffff8080u);   // +x: red 255, cut from 255.5
    EXPECT_EQ(texel(1, 4, 4), 0xff008080u);
    EXPECT_EQ(texel(2, 4, 4), 0xff80ff80u);
    EXPECT_EQ(texel(5, 4, 4), 0xff808000u);
    EXPECT_GT(texel(4, 7, 4) >> 16 & 255, 200u);   // looking along +z, +x is on the right
    EXPECT_GT(texel(0, 0, 4) & 255, 200u);         // looking along +x, +z is on the left

    GhwLightLobe lobe{0, 0, -1, 200, 255, 100, 0, 2, 1};
    // The lobe points along -z, yet face 5, which is -z, stays black and face 4 is lit: a lobe
    // lights the directions that look against it.
    cube.FillLights(&lobe, 1);
    EXPECT_EQ(texel(5, 4, 4), 0xff000000u);
    EXPECT_EQ(texel(4, 4, 4) & 0xffff, 0xffffu);

    std::vector<int> faces;
    GpuSurface back = Ghw::GetDevice()->GetRenderTarget();
    // One face is drawn per call. The seventh call shows that the count starts over at 0 after 5.
    for (int i = 0; i < 7; ++i)
        cube.RenderNextFace(1, 2, 3, [&](const Mat4& view, int face, int edge) {
            faces.push_back(face);
            EXPECT_EQ(edge, 8);
            // The stencil counts as absent only while a face is drawn. Afterwards the bits, the
            // target and the viewport have to be what they were before.
            EXPECT_EQ(Ghw::device.stencilBits, 0);
            EXPECT_EQ(math_TransformFloat(view, {1, 2, 3}), Vec3{});
        });
    EXPECT_EQ(faces, (std::vector<int>{0, 1, 2, 3, 4, 5, 0}));
    EXPECT_EQ(Ghw::GetDevice()->GetRenderTarget(), back);
    EXPECT_EQ(gpu.states.viewport.width, 640);
    EXPECT_EQ(Ghw::device.stencilBits, 8);

    Mat4 view, projection;
    // Face 0 looks along +x from (1, 2, 3), so (6, 2, 3) is 5 units ahead. The near plane is at
    // 0.5, where the projected depth must be 0.
    cube.GetFaceMatrices(0, {1, 2, 3}, 1000, &view, &projection);
    EXPECT_EQ(math_TransformFloat(view, {6, 2, 3}), (Vec3{0, 0, 5}));     // ahead
    EXPECT_EQ(math_TransformFloat(view, {1, 2, 8}), (Vec3{-5, 0, 0}));    // +z: left
    EXPECT_FLOAT_EQ(projection.m[2][2] * 0.5f + projection.m[3][2], 0);   // the near plane
}

TEST_F(GhwTextures, LoadedCubesStay) {
    ASSERT_EQ(Start(), 0);
    GTexCube made(4, PIXELS_A8R8G8B8, false), loaded(4, PIXELS_A8R8G8B8, false);
    made.CreateSurfaces();
    made.FillNormalizer();
    ASSERT_EQ(made.SaveToFile("cube.dds"), 0);
    ASSERT_EQ(loaded.LoadFromFile("cube.dds"), 0);
    GpuTextureRef before = loaded.texture;
    EXPECT_EQ(Ghw::Reset(), 0);
    // A reset keeps the very same texture for a cube that came from a file; no new one is created.
    EXPECT_EQ(loaded.texture, before);
    GhwLightLobe dark{};
    // Filling must leave a loaded cube alone. With a dark lobe it would otherwise turn black, but
    // the red byte of texel (2, 2) on face 0 is still 255.
    loaded.FillLights(&dark, 1);
    GpuPixels face;
    Ghw::GetDevice()->ReadSurface({loaded.texture, 0, 0}, &face);
    EXPECT_EQ(face.bytes[static_cast<size_t>(2 * face.pitch + 2 * 4 + 2)], 255);
    EXPECT_EQ(loaded.LoadFromMemory("DDS ", 4), GHW_FAILED);
}

// ---- Buffers ----

TEST_F(GhwTextures, DynamicBuffersAppendUntilTheyAreFull) {
    ASSERT_EQ(Start(), 0);
    GDynamicVB vb;
    uint32_t first, count;
    void* data;
    EXPECT_EQ(vb.Lock(1, &first, &data), -1);
    ASSERT_EQ(vb.Init(0x2C4, 40, 1600), 0);
    auto lock = [&](uint32_t n) {
        // Forget makes calls[0] the lock made here; its third argument holds the flags that tell a
        // fresh start from an append.
        gpu.Forget();
        if (vb.Lock(n, &first, &data) != 0) return std::string("refused");
        vb.Unlock();
        return (gpu.calls[0].args[2] & LOCK_DISCARD ? "discard " : "append ") + std::to_string(first);
    };
    EXPECT_EQ(lock(1590), "discard 0");
    // 1590 + 10 fills the buffer exactly and still counts as fitting. The next request has no room
    // and starts over at 0, and so does 11 when only 10 are left.
    EXPECT_EQ(lock(10), "append 1590");
    EXPECT_EQ(lock(1590), "discard 0");
    EXPECT_EQ(lock(11), "discard 0");
    EXPECT_EQ(lock(1600), "discard 0");
    EXPECT_EQ(lock(1601), "refused");

    lock(1580);   // 20 are left
    EXPECT_EQ(vb.LockRemaining(&count, &first, &data), 0);
    EXPECT_EQ(count, 20u);
    // While a range is locked, a second lock is refused.
    EXPECT_EQ(vb.Lock(1, &first, &data), -1);
    // Only the vertices really used are counted, so 15 remain. LockRemaining does not offer so
    // small a rest: it starts over and gives all 1600.
    vb.UnlockUsed(5);   // 15 are left: too few
    EXPECT_EQ(vb.LockRemaining(&count, &first, &data), 0);
    EXPECT_EQ(count, 1600u);
    vb.UnlockUsed(0);
    EXPECT_EQ(vb.Unlock(), -1);
    // Nothing was used after the fresh start, so this appends at 0 without discarding again.
    EXPECT_EQ(lock(3), "append 0");

    int before = Ghw::GetStat(Ghw::STAT_VERTEX_BUFFERS);
    EXPECT_EQ(vb.Release(), 0);
    EXPECT_EQ(before - Ghw::GetStat(Ghw::STAT_VERTEX_BUFFERS), 64000);
    EXPECT_EQ(vb.Release(), -1);

    ASSERT_EQ(vb.Init(0x2C4, 40, 1600), 0);
    // The device buffer goes here, together with its 1600 * 40 = 64000 bytes in the statistic.
    // Release then finds nothing and must not subtract them again.
    GDynamicVB::PreResetCB();   // as a reset that fails leaves it
    EXPECT_EQ(vb.Release(), -1);
    EXPECT_EQ(before - Ghw::GetStat(Ghw::STAT_VERTEX_BUFFERS), 64000);
}

TEST_F(GhwTextures, StaticBuffersLockRangesWithin) {
    ASSERT_EQ(Start(), 0);
    GStaticIB ib;
    void* data;
    ASSERT_EQ(ib.Init(100, false), 0);
    struct {
        uint32_t offset, bytes;
        int result;
    } cases[] = {{60, 40, 0}, {60, 41, -1}, {0, 100, 0}, {101, 0, -1}, {50, UINT32_MAX - 10, -1}};
    // A range may end exactly at 100 but not beyond, and an offset past the end is refused even
    // for 0 bytes. In the last case the sum wraps round to 39, so a plain check of offset + bytes
    // would let it through.
    for (auto& c : cases) {
        EXPECT_EQ(ib.Lock(c.offset, c.bytes, &data), c.result) << c.offset << " " << c.bytes;
        ib.Unlock();
    }
    gpu.results["CreateIndexBuffer"] = GPU_FAILED;
    NewLog();
    GStaticIB refused;
    EXPECT_EQ(refused.Init(7, true), -1);
    EXPECT_EQ(NewLog(), "GStaticIB::Init() failed!  (7,TRUE,FALSE)  [ffffffff]\n");
}

}   // namespace
