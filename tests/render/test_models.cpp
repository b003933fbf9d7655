#include "core/files/files.h"
#include "core/math/fixed.h"
#include "core/memory/memory.h"
#include "render/models/read3di.h"
#include "support/support.h"
#include <gtest/gtest.h>

namespace {

struct Models : testing::Test {
    Models() {
        math_Init();
        mem_Init();
        test_UseContent();
    }
    ~Models() override { mem_Shutdown(); }
};

TEST_F(Models, ACrateHasAllThatAModelCanHave) {
    GpmModel crate;
    ASSERT_TRUE(modelgpm_Read3DI("crate.3di", &crate));
    EXPECT_EQ(crate.collision.bounds.max, (FixedVec{0x8000, 0x8000, 0x10000}));
    ASSERT_EQ(crate.collision.volumes.size(), 1u);
    EXPECT_EQ(crate.collision.volumes[0].planeCount, 6);
    EXPECT_EQ(crate.collision.faces.size(), 12u);
    EXPECT_EQ(crate.levels[0].indices.size(), 36u);
    // The middle lies behind every plane of the hull.
    for (const CPlane& p : crate.collision.planes) EXPECT_NEAR(p.normal[2] * 2 + p.distance, -0x8000, 4);
}

TEST_F(Models, DamagedFilesAreRefusedOrSound) {
    file_SetPreferDisk(true);
    ProblemLog quiet;
    for (const char* name : {"crate.3di", "soldier.3di"}) {
        Bytes good;
        ASSERT_TRUE(file_ReadAll(name, &good));
        int read = 0;
        test_DamagedCopies(good, 300, 1500, [&](const Bytes& file) {
            file_Replace("damaged.3di", file);
            GpmModel model;
            if (!modelgpm_Read3DI("damaged.3di", &model)) return;
            ++read;
            // All that drawing and collision follow must lead somewhere.
            for (const RModel& level : model.levels)
                for (const RModelSubObj& part : level.subObjects)
                    for (int s = part.firstStrip; s < part.firstStrip2 + part.stripCount2; ++s) {
                        const RModelStrip& strip = level.strips[static_cast<size_t>(s)];
                        EXPECT_LT(static_cast<size_t>(strip.material), model.materials.size());
                        for (uint32_t i = 0; i < strip.indexCount; ++i)
                            EXPECT_LT(strip.firstVertex + level.indices[strip.firstIndex + i], level.vertexCount);
                    }
        });
        EXPECT_GT(read, 0);   // a changed texture name or normal does no harm
    }
    file_SetPreferDisk(false);
}

}   // namespace
