// Pools of vertices.
#include "gfx/pools.h"
#include <gtest/gtest.h>

// The bookkeeping needs no device: the buffers are never created here.
struct Holder : PoolOwner {
    ~Holder() { pool_FreeOwner(this); }
};

struct PoolTest : testing::Test {
    Holder owner;
    ~PoolTest() override { pool_Configure({}); }

    void Vertices(int count, int size) { pool_Configure({.vertices = {count, size}}); }
    PoolBlock* Alloc(int size, int alignment = 1, PoolOwner* o = nullptr) {
        PoolOwner& by = o ? *o : owner;
        PoolBlock* block = pool_Alloc(POOL_VERTICES, size, alignment, &by);
        for (PoolBlock*& slot : by.blocks)
            if (!slot) {
                slot = block;
                break;
            }
        return block;
    }
    static void Frames(int n) {
        for (int i = 0; i < n; ++i) pool_Tick();
    }
};

TEST_F(PoolTest, BlocksFillGapsFromTheFront) {
    Vertices(2, 10000);
    Holder small, middle, last;
    PoolBlock* a = Alloc(100, 1, &small);
    EXPECT_EQ(a->start, 0);
    PoolBlock* b = Alloc(1000, 32, &middle);
    EXPECT_EQ(b->start, 128);
    PoolBlock* c = Alloc(500, 1, &last);
    EXPECT_EQ(c->start, 1128);
    EXPECT_EQ(a->buffer, c->buffer);
    pool_FreeOwner(&middle);
    PoolBlock* d = Alloc(900, 4);   // into the gap
    EXPECT_EQ(d->start, 100);
    EXPECT_EQ(d->next, c);
    EXPECT_EQ(Alloc(9000)->buffer, a->buffer + 1);   // no space behind the last
    EXPECT_FALSE(Alloc(10001));
    Vertices(1, 10000);
    EXPECT_FALSE(Alloc(10001));   // an empty buffer takes nothing larger than itself either
    EXPECT_TRUE(Alloc(10000));
}

TEST_F(PoolTest, OnlyStaleBlocksGiveWayAndTheirOwnersHearOfIt) {
    Vertices(1, 10 << 20);
    struct Listening : Holder {
        int lost = 0;
    } oldest, newer, drawn;
    for (Listening* o : {&oldest, &newer, &drawn})
        o->released = [](PoolOwner* who, PoolBlock*) { ++static_cast<Listening*>(who)->lost; };
    Alloc(2 << 20, 1, &oldest);
    pool_Tick();
    Alloc(2 << 20, 1, &newer);
    PoolBlock* kept = Alloc(2 << 20, 1, &drawn);   // 60 % are used
    for (int i = 0; i < 3; ++i) pool_Touch(kept), pool_Tick();
    EXPECT_EQ(oldest.lost + newer.lost, 0);
    pool_Touch(kept), pool_Tick();
    EXPECT_EQ(oldest.lost, 1);   // and one a frame at most; now there is space again
    for (int i = 0; i < 9; ++i) pool_Touch(kept), pool_Tick();
    EXPECT_EQ(newer.lost + drawn.lost, 0);

    // A full buffer hands the place of a stale block on at once.
    Holder next;
    EXPECT_TRUE(Alloc(3 << 20, 1, &next));
    EXPECT_TRUE(Alloc((2 << 20) - 64, 1, &next));
    EXPECT_EQ(newer.lost, 0);
    EXPECT_EQ(pool_Report(POOL_VERTICES), "Active 7167k  Used 9215k  Fragments 0k  Alloc 10240k\n");
    EXPECT_TRUE(Alloc((2 << 20) - 64, 1, &next));
    EXPECT_EQ(newer.lost, 1);
    pool_DropAllBlocks();
    EXPECT_EQ(drawn.lost, 1);
    EXPECT_FALSE(next.blocks[0]);   // without a handler its reference is cleared
}

TEST_F(PoolTest, BlocksOfLaterBuffersMoveIntoGaps) {
    Vertices(2, 1 << 20);
    Holder first, second, other;
    Alloc(600 << 10, 1, &first);
    Alloc(300 << 10, 1, &second);
    PoolBlock* far = Alloc(200 << 10, 1, &other);
    ASSERT_EQ(far->buffer, first.blocks[0]->buffer + 1);
    pool_FreeOwner(&second);   // a gap of 424 k
    auto touch = [&] { pool_Touch(first.blocks[0]), pool_Touch(other.blocks[0]); };
    touch(), pool_Tick();
    EXPECT_FALSE(other.blocks[0]);
    const PoolBuffer* left = far->buffer;
    EXPECT_EQ(left->blocks.count, 1);   // the device may still read it
    for (int i = 0; i < 3; ++i) touch(), pool_Tick();
    EXPECT_EQ(left->blocks.count, 0);
    EXPECT_EQ(Alloc(200 << 10, 1, &other)->buffer, first.blocks[0]->buffer);
}
