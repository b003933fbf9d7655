// Drawing from vertices that the caller hands over, without a buffer of its own.
#include "gfx/ghw/ghw_fixture.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/gsys.h"

// Draws from vertex arrays held by the caller as list, indexed list and fan, then compares what
// the device recorded with the frame's statistics. Both are emptied after the buffers are made, so
// that only these draws count. Requests for more than C4FX_VERTICES must leave no draw behind.
TEST_F(GhwTest, ImmediatePrimitivesCountByTheirType) {
    Start();
    c4fx_CreateBuffers();
    gpu.Forget();
    gsys_EndFrameStats();
    std::vector<C4fxVertex> vertices(C4FX_VERTICES + 1);
    const uint16_t indices[] = {0, 1, 2, 2, 1, 0};
    c4fx_DrawPrimitive(PT_TRIANGLELIST, vertices.data(), 7);
    c4fx_DrawPrimitive(PT_LINELIST, vertices.data(), 5);
    c4fx_DrawIndexed(PT_TRIANGLELIST, vertices.data(), 3, indices, 6);
    EXPECT_EQ(c4fx_DrawFan(5, vertices.data()), 0);
    ASSERT_EQ(gpu.draws.size(), 4u);
    // 7 vertices hold 7 / 3 = 2 whole triangles, 5 hold 2 lines, 6 indices give 2 triangles, and a
    // fan of 5 gives 5 - 2 = 3.
    for (size_t i = 0; i < 4; ++i) EXPECT_EQ(gpu.draws[i].count, (std::array{2, 2, 2, 3})[i]);
    EXPECT_EQ(gpu.draws[0].stride, 36);
    EXPECT_EQ(c4fx_DrawFan(C4FX_VERTICES + 1, vertices.data()), -1);
    c4fx_DrawPrimitive(PT_TRIANGLELIST, vertices.data(), C4FX_VERTICES + 1);
    EXPECT_EQ(gpu.draws.size(), 4u);
    c4fx_ReleaseBuffers();

    int draws, corners, primitives;
    gsys_GetDrawStats(&draws, &corners, &primitives);
    // The indexed draw adds its 3 vertices to the corners, not its 6 indices.
    EXPECT_EQ((std::array{draws, corners, primitives}), (std::array{4, 7 + 5 + 3 + 5, 2 + 2 + 2 + 3}));
    gsys_EndFrameStats();
    gsys_GetLastDrawStats(&draws, &corners, &primitives);
    EXPECT_EQ(draws, 4);
}
