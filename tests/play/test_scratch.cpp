/*
 * Calls a helicopter for a pilot in a mission and prints how the flight goes, to be read by eye,
 * as nothing is expected of the result. The marker is moved first and the pilot is then sent to
 * it, set down 14 m south of it, before the call is made. From then on the game runs in steps of
 * 62 ticks until the airlift ends or 75 steps are over.
 */
#include "game/game.h"
#include "missions/events/airlift.h"
#include "missions/events/orders.h"
#include "support/walkthrough.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/pools.h"
#include <gtest/gtest.h>
TEST(Scratch, Heli) {
    PlayedGame game("tarn3.bms", 0, 0);
    DCB* pilot = obj_FindBySsn(POOL_PEOPLE, 8);
    const MarkerDcb* shore = order_FindMarker(1);
    const_cast<MarkerDcb*>(shore)->pose.position = {196 * FIXED_ONE, -54 * FIXED_ONE, 18 * FIXED_ONE};
    order_MoveTo(pilot, shore);
    pilot->pose.position.y -= 14 * FIXED_ONE;
    game.Place(180, -70, 45);
    airlift_CallHelicopter(8, 1);
    printf("active %i\n", airlift_IsActive());
    for (int i = 0; i < 75 && airlift_IsActive(); ++i) {
        game.Play(62);
        // Looked up again in each step, so no pointer is kept while the game runs.
        DCB* h = nullptr;
        for (VehicleDcb& v : dcb_Moving())
            if (v.item && v.item_index && v.ssn == 0 && v.team == 1 && v.vehicle_ai) h = &v;
        DCB* a = obj_FindBySsn(POOL_PEOPLE, 12000);
        // The speed is per tick: times 62 it is per second, and times 3.6 in km/h.
        if (h && i % 3 == 0)
            printf(
                "%3i s heli %.0f %.0f %.1f state %i speed %.1f hp %i; A %.0f %.0f %.1f mounted %i; pilot %.0f %.0f\n",
                i, math_ToFloat(h->pose.position.x), math_ToFloat(h->pose.position.y), math_ToFloat(h->pose.position.z),
                h->vehicle_ai->state, math_ToFloat(h->vehicle_ai->current_speed) * 62 * 3.6, h->health,
                a ? math_ToFloat(a->pose.position.x) : 0, a ? math_ToFloat(a->pose.position.y) : 0,
                a ? math_ToFloat(a->pose.position.z) : 0, a && a->mounted_on, math_ToFloat(pilot->pose.position.x),
                math_ToFloat(pilot->pose.position.y));
    }
}
