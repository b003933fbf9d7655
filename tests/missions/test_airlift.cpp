// The airlift: escorts come for somebody, and all leave together.
#include "core/bytes/bytes.h"
#include "missions/events/airlift.h"
#include "missions/events/orders.h"
#include "support/game.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <gtest/gtest.h>

namespace {

// Calls escorts for a person at a marker and plays on until the airlift is over, counting people
// by SSN to see who came and who is gone. The fixture starts tarn3.bms and puts the pilot near the
// marker, and each test then makes its own calls. Escorts are ordinary members of the people pool,
// so a full pool or a killed escort changes what happens.
constexpr int PILOT = 8, SHORE = 1;   // of tarn3.bms: an SSN, and the key of an effect marker
constexpr int FIRST_ESCORT = 12000, SECOND_ESCORT = 12001;

int CountPeople(int ssn) {
    int count = 0;
    // Slots without an item are free or only reserved, and are not counted.
    for (const PersonDcb& person : dcb_People()) count += person.item && person.ssn == ssn;
    return count;
}

class Airlift : public testing::Test {
protected:
    Airlift() {
        pilot = obj_FindBySsn(POOL_PEOPLE, PILOT);
        order_MoveTo(pilot, order_FindMarker(SHORE));
        pilot->pose.position.y += 12 * FIXED_ONE;   // the escorts have a few steps to go
    }
    bool EndsWithin(int seconds) {
        // Plays 62 ticks for each second and stops as soon as the airlift is over, so the limit
        // costs time only on failure.
        for (int i = 0; i < seconds && airlift_IsActive(); ++i) game.Play(62);
        return !airlift_IsActive();
    }
    PlayedGame game{"tarn3.bms", 0, 0};
    DCB* pilot;
};

TEST_F(Airlift, TwoEscortsFetchHimOnFoot) {
    airlift_CallEscorts(PILOT, SHORE);
    ASSERT_TRUE(airlift_IsActive());
    EXPECT_EQ(CountPeople(FIRST_ESCORT) + CountPeople(SECOND_ESCORT), 2);
    EXPECT_NE(pilot->invulnerable, 0);
    EXPECT_TRUE(EndsWithin(40));
    EXPECT_EQ(CountPeople(FIRST_ESCORT) + CountPeople(SECOND_ESCORT) + CountPeople(PILOT), 0);
}

TEST_F(Airlift, NothingHappensWithoutHimWithoutThePlaceAndForTheNinth) {
    airlift_CallEscorts(999, SHORE);
    airlift_CallEscorts(PILOT, 99);
    EXPECT_FALSE(airlift_IsActive());
    for (int i = 0; i < 9; ++i) airlift_CallEscorts(PILOT, SHORE);
    // Each accepted call adds one person with the first escort's SSN, so nine calls leave eight.
    EXPECT_EQ(CountPeople(FIRST_ESCORT), 8);
}

TEST_F(Airlift, WithOneFreePlaceForTwoNobodyComes) {
    while (dcb_GetCount(POOL_PEOPLE) < PEOPLE_MOST - 1) dcb_AllocObject(POOL_PEOPLE, 0)->item_index = 1;
    // The reserved slots have an item_index but no item, and just one place is left for a pair.
    airlift_CallEscorts(PILOT, SHORE);
    EXPECT_FALSE(airlift_IsActive());
    EXPECT_EQ(CountPeople(FIRST_ESCORT), 0);
    // Gives back the slots reserved above, known by their missing item.
    for (PersonDcb& person : dcb_People())
        if (!person.item) person.item_index = 0;
}

TEST_F(Airlift, ItEndsWithoutTheFirstEscortAndWithoutHim) {
    airlift_CallEscorts(PILOT, SHORE);
    dcb_KillObject(obj_FindBySsn(POOL_PEOPLE, FIRST_ESCORT));
    EXPECT_TRUE(EndsWithin(10));
    EXPECT_EQ(CountPeople(SECOND_ESCORT) + CountPeople(PILOT), 0);

    airlift_CallEscorts(1, SHORE);
    EXPECT_FALSE(airlift_IsActive()) << "nobody fetches the player";
    airlift_CallEscorts(2, SHORE);
    dcb_KillObject(obj_FindBySsn(POOL_PEOPLE, 2));
    EXPECT_TRUE(EndsWithin(10));
    EXPECT_EQ(CountPeople(FIRST_ESCORT), 0);
}

TEST_F(Airlift, ASavedOneGoesOn) {
    airlift_CallEscorts(PILOT, SHORE);
    game.Play(30);
    ByteWriter save;
    airlift_Save(&save);
    // Pins the size of the saved form, so a change of its layout shows here.
    ASSERT_EQ(save.Data().size(), 416u);
    // Only the airlift's own state is dropped and read back; the game is not restarted, so the
    // restored airlift must find its people again.
    airlift_Reset();
    ByteReader load(save.Data());
    airlift_Restore(&load);
    EXPECT_TRUE(EndsWithin(40));
    EXPECT_EQ(CountPeople(PILOT), 0);
}

}   // namespace
