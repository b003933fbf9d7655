// Guests who fire from what drives and flies. Their own machine has it elsewhere, most of all on a bad line: the host
// believes where they were a moment ago, and nothing beside that.
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/ticks.h"
#include "missions/load/create.h"
#include "net/client/requests.h"
#include "net/codecs/replication.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/fire/shots.h"
#include "server/server.h"
#include "vehicles/move/rotors.h"
#include "world/env/environment.h"
#include "world/objects/seats/seats.h"
#include "world/terrain/ground.h"
#include <ostream>

namespace {

// The values are mission object types, which Spawn writes into the record as they are.
enum Vehicle { JEEP = 1201, LORRY = 1293, HELICOPTER = 1300 };
// Take acts on the first four only. ON_AND_OFF and ON_FOOT match no seat, so it leaves the player
// where they stand.
enum Place { AT_THE_WHEEL, AT_THE_GUN, IN_A_SEAT, ON_TOP, ON_AND_OFF, ON_FOOT };

// Holds what the tests share: Spawn has the host create a vehicle and gives it time to reach the
// guest, and Take puts a player on or into it. Both work in the host's program, which decides
// where everybody is. The tests then compare what the guest fired with what the host accepted.
class Aboard : public Together {
protected:
    DcbHandle Spawn(Vehicle type) {
        DcbHandle vehicle = host->Ask(
            [](Vehicle kind) {
                constexpr Fixed X = -370 * FIXED_ONE, Y = 45 * FIXED_ONE;   // open ground
                MissionObjectRecord record;
                record.type = kind;
                record.position = {X, Y, polytrn_GetGroundHeight(X, Y)};
                return dcb_HandleOf(mission_SpawnObject(record));
            },
            type);
        for (PartyMember* member : {host, guest}) member->Ask([] { envState.waterLevel = 0; });   // they drive far
        // The guest has to know the vehicle before anything done in their program can look up its
        // handle.
        party.Tick(124);
        return vehicle;
    }
    void Take(DcbHandle who, DcbHandle vehicle, Place place) {
        host->Ask(
            [](DcbHandle person, DcbHandle at, Place where) {
                DCB* hull = dcb_FromHandle(at);
                if (where == ON_TOP) return PutAt(person, hull->pose.position + FixedVec{0, 0, 3 * FIXED_ONE});
                DCB* objects[SEATS_LISTED];
                // The seats found may belong to other objects than the hull, such as a gun mounted
                // on it, so each row has its own object to board.
                int seats[SEATS_LISTED], count = dcb_FindSeatVehicle(objects, seats, hull);
                for (int row = 0; row < count; ++row) {
                    Place of = seats[row] == SEAT_DRIVER   ? AT_THE_WHEEL
                               : seats[row] == SEAT_GUNNER ? AT_THE_GUN
                                                           : IN_A_SEAT;
                    // A seat that cannot be boarded is passed over and the next of the same kind
                    // is tried. If none is left, the player stays where they are.
                    if (of == where && dcb_BoardSeat(person, dcb_HandleOf(objects[row]), seats[row])) return;
                }
            },
            who, vehicle, place);
    }
    // They climb onto the lorry while it stands, sit down as it drives, and jump off at its full speed.
    void ClimbOnAndOff(int second, DcbHandle lorry) {
        // One round takes eight seconds. The lorry stands during 0 to 3 and drives during 4 to 7;
        // the guest fires from the ground in 0, is put on top in 3, fires from there from 4 on,
        // asks for seat 0 in 6 and leaves in 7.
        host->Hold(ACTION_FORWARD, second > 3);
        guest->Hold(ACTION_FIRE, second > 3 || second == 0);
        if (second == 3) Take(guests, lorry, ON_TOP);
        if (second == 6)
            guest->Ask([](DcbHandle at) { client_SendBoardSeat(player_Local, dcb_FromHandle(at), 0); }, lorry);
        if (second == 7)
            guest->Ask([](DcbHandle at) { client_SendLeaveVehicle(player_Local, dcb_FromHandle(at)); }, lorry);
    }
};

// In the guest's program, since the last call: their rounds are numbered in a row.
constexpr auto COUNT_FIRED = [] {
    // A round's number is the slot times 512 plus its place in the row: 1030 is slot 2, place 6.
    // MOST limits how many rounds one call can tell apart from old ones, so it must be called
    // before 64 have been fired.
    static constexpr int SEQUENCE = 512, MOST = 64;
    static int last = -1;
    int newest = 0;
    for (const Round& round : rounds_GetPool()) {
        if (round.net_id == ROUND_ID_NONE || round.net_id / SEQUENCE != net_LocalSlotNumber()) continue;
        // The first round ever seen only sets the starting point and is not counted itself, which
        // is why a test calls this once before it begins to count.
        if (last < 0) last = round.net_id % SEQUENCE;
        // The row starts again after 511. With 510 as the last, place 3 gives a step of 5. A round
        // older than the last gives a large step, such as 510 for place 8 after 10, and is dropped
        // by the next line.
        int step = (round.net_id - last + SEQUENCE) % SEQUENCE;
        if (step < MOST) newest = std::max(newest, step);
    }
    last = (last + newest) % SEQUENCE;
    // The highest step is the count, so rounds that have already left the pool are included as
    // long as a later one is still there.
    return newest;
};

// In the host's.
constexpr auto COUNT_BELIEVED = [](DcbHandle shooter) {
    // One mark serves all shooters, and every call moves it to the present frame. Tests also call
    // this just to forget what came before, and ignore the result.
    static int seen = 0;
    int count = 0;
    for (const FiredRound& round : server_FiredRounds()) count += round.frame > seen && round.shooter == shooter;
    seen = server_State.frame;
    return count;
};

constexpr auto LOAD = [](DcbHandle who) {
    DCB* player = dcb_FromHandle(who);
    player->health = 30000;   // they jump from what drives
    // Behind a mounted gun the ammunition is the vehicle's, not that of the weapon the player
    // carries.
    WeaponSlot* held = player->mount_kind == MOUNT_GUNNER ? &player->mounted_on->gun : player->weapon;
    if (!held || !held->weapon) return;
    // Refilled every second and kept cool, so that neither reloading nor heat interrupts the fire.
    // It is done in both programs, since each keeps its own count.
    held->loaded = 30;
    held->overheat_end = 0;
};

// Aims upwards and turns one degree each tick, so that the shots leave in all directions and over
// the vehicle.
constexpr auto LOOK_ABOUT = [] {
    player_Local->pose.pitch = 30 * ANGLE_DEGREE;
    player_Local->pose.yaw += ANGLE_DEGREE;
};

struct Ride {
    const char* name;
    Vehicle vehicle;
    Place place;
};
// GoogleTest finds this by its name and prints the ride's name instead of its raw bytes when a
// test fails.
void PrintTo(const Ride& ride, std::ostream* out) { *out << ride.name; }

class Riders : public Aboard, public testing::WithParamInterface<Ride> {};

TEST_P(Riders, KeepTheirShotsOnABadLine) {
    // A fatal failure inside Begin only leaves Begin. The wrapper ends the test as well, before it
    // uses members that are not there.
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true, "moor_tdm.bms"));
    relay->loss = 5;
    const auto [name, type, place] = GetParam();
    DcbHandle vehicle = Spawn(type);
    // The guest drives only when the wheel is the place under test; otherwise the host does and
    // the guest rides or runs.
    PartyMember* driver = place == AT_THE_WHEEL ? guest : host;
    Take(HandleOf(*driver), vehicle, AT_THE_WHEEL);
    if (type == HELICOPTER) {
        // Set in both programs, so that neither has to wait for the rotor to gather speed.
        for (PartyMember* member : {host, guest})
            member->Ask([](DcbHandle at) { dcb_AsVehicle(dcb_FromHandle(at))->rotor_speed = ROTOR_FULL_SPEED; },
                        vehicle);
        driver->Hold(ACTION_LEAN_RIGHT);
        party.Tick(600);
        driver->Hold(ACTION_LEAN_RIGHT, false);
    }
    Take(guests, vehicle, place);
    if (place == ON_FOOT) guest->Hold(ACTION_FORWARD);
    driver->Hold(ACTION_FORWARD);
    party.Tick(186);

    // These two calls only set the starting points; what they return is of no use.
    guest->Ask(COUNT_FIRED);
    host->Ask(COUNT_BELIEVED, guests);
    int fired = 0, believed = 0;
    double fastest = 0;   // metres a second
    guest->Hold(ACTION_FIRE);
    for (int second = 0; second < 26; ++second) {
        // Firing stops two seconds before the end, so that the last rounds can still reach the
        // host over the bad line and be counted.
        if (second == 24) guest->Hold(ACTION_FIRE, false);
        // Lets go in seconds 6, 13 and 20, so that the vehicle's speed keeps changing and a plain
        // guess from the last speed would miss.
        driver->Hold(ACTION_FORWARD, second % 7 != 6);   // and brakes
        // Comes after the holds above, because its own timetable for driving and firing has to
        // win.
        if (place == ON_AND_OFF) ClimbOnAndOff(second % 8, vehicle);
        for (PartyMember* member : {host, guest}) member->Ask(LOAD, guests);
        for (int tick = 0; tick < TICKS_PER_SECOND; ++tick) {
            FixedVec before = PlaceOf(*host, vehicle);
            driver->Ask([] { player_Local->pose.yaw += ANGLE_DEGREE / 3; });   // round a wide bend
            // A guest who drives must not do this, as their yaw is already used for steering.
            if (driver != guest) guest->Ask(LOOK_ABOUT);
            party.Tick();
            // Taken from the host's view of the vehicle, as the way covered in one tick times the
            // ticks in a second.
            fastest = std::max(fastest, Metres(PlaceOf(*host, vehicle) - before) * TICKS_PER_SECOND);
        }
        fired += guest->Ask(COUNT_FIRED);
        believed += host->Ask(COUNT_BELIEVED, guests);
    }
    // Guards the test itself: shots from a vehicle that hardly moved, or too few of them, would
    // prove nothing.
    EXPECT_GT(fastest, 8);
    EXPECT_GT(fired, 100);
    // In whole numbers: of 200 fired, at least 194 must be believed.
    EXPECT_GE(believed, fired * 97 / 100) << "of " << fired;
    RecordProperty("fired", fired);
    RecordProperty("believed", believed);
}
INSTANTIATE_TEST_SUITE_P(Play, Riders,
                         testing::Values(Ride{"AtTheGun", JEEP, AT_THE_GUN}, Ride{"BesideTheDriver", JEEP, IN_A_SEAT},
                                         Ride{"OnTheLorry", LORRY, ON_TOP}, Ride{"OnAndOff", LORRY, ON_AND_OFF},
                                         Ride{"InTheHelicopter", HELICOPTER, IN_A_SEAT},
                                         Ride{"AsPilot", HELICOPTER, AT_THE_WHEEL}, Ride{"OnFoot", LORRY, ON_FOOT}),
                         [](const auto& ride) { return std::string(ride.param.name); });

// Others have them some metres behind, and so below.
TEST_F(Aboard, WhoRunsUphillKeepsTheirShotsOnABadLine) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/true, "skerry_dm.bms"));
    relay->loss = 5;
    int fired = 0, believed = 0;
    for (FixedVec foot : {FixedVec{181, 173, 0}, FixedVec{164, 198, 0}, FixedVec{226, 33, 0}, FixedVec{66, 158, 0}}) {
        host->Ask(
            [](DcbHandle who, FixedVec at) {
                // The places in the list are whole units and become fixed point only here. Their
                // height is zero there and is taken from the ground.
                Fixed x = at.x * FIXED_ONE, y = at.y * FIXED_ONE;
                PutAt(who, {x, y, polytrn_GetGroundHeight(x, y)});
            },
            guests, foot);
        party.Tick(62);
        const Fixed before = PlaceOf(*host, guests).z;
        guest->Ask(COUNT_FIRED);
        host->Ask(COUNT_BELIEVED, guests);
        for (int second = 0; second < 4; ++second) {
            // Three seconds of running and firing, then one with both released, in which late
            // shots still arrive.
            for (int action : {ACTION_FORWARD, ACTION_FIRE}) guest->Hold(action, second < 3);
            for (PartyMember* member : {host, guest}) member->Ask(LOAD, guests);
            for (int tick = 0; tick < TICKS_PER_SECOND; ++tick) {
                guest->Ask([] {
                    int32_t east = 0, south = 0;   // how the ground rises that way
                    polytrn_GetSlope(player_Local->pose.position.x, player_Local->pose.position.y, &east, &south);
                    // Turned afresh each tick, so that the guest keeps running up the slope as the
                    // hill bends.
                    player_Local->pose.yaw = math_FixedAtan2(-south, east);
                });
                party.Tick();
            }
            fired += guest->Ask(COUNT_FIRED);
            believed += host->Ask(COUNT_BELIEVED, guests);
        }
        // Makes sure that the run really went uphill, by more than 8 units as the host sees it.
        EXPECT_GT(PlaceOf(*host, guests).z - before, 8 * FIXED_ONE);
    }
    EXPECT_GT(fired, 100);
    EXPECT_GE(believed, fired * 94 / 100) << "of " << fired;
    RecordProperty("fired", fired);
    RecordProperty("believed", believed);
}

// --- What a changed program says

constexpr auto FIRE_FROM = [](FixedVec feet) {
    // Sends the request by itself, without firing in the guest's own program. The place is thus
    // whatever the test claims, and only the host's count can tell what came of it.
    net_SendToServer(ShotRequest{.time = client_State.net_tick,
                                 .shooter = dcb_HandleOf(player_Local),
                                 .flags = SHOT_BY_WEAPON,
                                 .index = static_cast<uint8_t>(wpn_IndexOfDef(player_Weapon())),
                                 .position = feet + player_Local->eye_offset});
};

constexpr auto FIRE_FROM_BESIDE = [](int metres) {
    const FixedPose& pose = player_Local->pose;
    // A quarter turn to the side of where the player looks. Zero metres gives their true place.
    FIRE_FROM(math_PointAhead({pose.position, pose.yaw - ANGLE_QUARTER}, metres * FIXED_ONE));
};

TEST_F(Aboard, NobodyFiresFromBesideTheirVehicle) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    DcbHandle lorry = Spawn(LORRY);
    Take(hosts, lorry, AT_THE_WHEEL);
    Take(guests, lorry, ON_TOP);
    party.Tick(62);
    host->Hold(ACTION_FORWARD);
    party.Tick(248);
    // Zero is the honest shot, which must count. Without it, a host that refused everything would
    // pass too.
    for (int metres : {0, 8, 20, 45}) {
        host->Ask(COUNT_BELIEVED, guests);
        guest->Ask(FIRE_FROM_BESIDE, metres);
        party.Tick(31);
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), metres == 0) << metres;
    }
}

constexpr Fixed BESIDE = FIXED_ONE * 3 / 5;   // half a metre from its surface
// Stands the wall along the y axis from the object, so a test that wants to fire through it has to
// claim a place further along y than the wall.
constexpr auto BUILD_WALL = [](DcbHandle of, Fixed north) {
    static constexpr int YARD_WALL = 2113;
    MissionObjectRecord record;
    record.type = YARD_WALL;
    record.position = dcb_FromHandle(of)->pose.position + FixedVec{0, north, 0};
    record.heading = 0;
    mission_SpawnObject(record);
};

// Who has just left a fast vehicle, or changed to another, is nowhere else any more.
TEST_F(Aboard, NobodyFiresFromBesideWhereTheyGotOff) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    DcbHandle lorry = Spawn(LORRY);
    Take(guests, lorry, AT_THE_WHEEL);
    guest->Hold(ACTION_FORWARD);
    party.Tick(124);
    DcbHandle parked = Spawn(JEEP);
    // Each try gives where the guest goes from the lorry, how far beside themselves they claim to
    // be, and whether a wall is put between.
    struct {
        DcbHandle onto;
        int metres;
        bool throughWall;
    } const tries[] = {
        {parked, 0, false}, {parked, 3, false}, {DCB_NONE, 0, false}, {DCB_NONE, 3, false}, {DCB_NONE, 1, true}};
    for (auto [onto, metres, throughWall] : tries) {
        SCOPED_TRACE(testing::Message() << metres << " m" << (onto == parked ? " beside another car" : "")
                                        << (throughWall ? " through a wall" : ""));
        for (PartyMember* member : {host, guest}) member->Ask(LOAD, guests);
        // Back to the moving lorry before each try, so that there is a fresh place they have just
        // left.
        Take(guests, lorry, AT_THE_WHEEL);
        party.Tick(31);
        if (onto == parked)
            Take(guests, parked, IN_A_SEAT);
        else
            guest->Ask([](DcbHandle at) { client_SendLeaveVehicle(player_Local, dcb_FromHandle(at)); }, lorry);
        party.Tick(10);
        // Fixes the side that FIRE_FROM_BESIDE picks: a quarter less than minus two quarters is
        // the same heading as plus one, which is where the wall goes up.
        guest->Ask([] { player_Local->pose.yaw = -2 * ANGLE_QUARTER; });
        // The wall stands 0.6 units away, so a claim of one metre lies behind it, though it is
        // nearer than the three metres tried without a wall.
        if (throughWall) host->Ask(BUILD_WALL, guests, BESIDE);
        party.Tick(2);
        host->Ask(COUNT_BELIEVED, guests);
        guest->Ask(FIRE_FROM_BESIDE, metres);
        party.Tick(10);
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), metres == 0);
    }
}

// One may sit right beside a wall, and a gun's muzzle is some metres from who fires it.
TEST_F(Aboard, NobodyFiresThroughTheWallBesideTheirParkedCar) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    DcbHandle car = Spawn(JEEP);
    for (bool wall : {false, true}) {
        if (wall) host->Ask(BUILD_WALL, car, FIXED_ONE * 3 / 2);
        for (Place place : {IN_A_SEAT, AT_THE_GUN}) {
            Take(guests, car, place);
            party.Tick(62);
            for (PartyMember* member : {host, guest}) member->Ask(LOAD, guests);
            // The wall is one and a half units from the car. The seat's claim of 1.6 and the gun's
            // of 3 are each meant to come out beyond it, while zero stays on the near side.
            for (Fixed north : {0, place == AT_THE_GUN ? 3 * FIXED_ONE : FIXED_ONE * 8 / 5}) {
                host->Ask(COUNT_BELIEVED, guests);
                guest->Ask(FIRE_FROM, PlaceOf(*host, guests) + FixedVec{0, north, 0});
                party.Tick(31);
                // Without the wall both claims are good, so it is the wall and not the distance
                // that makes the difference.
                EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), !wall || !north) << Metres({0, north, 0}) << " m";
            }
        }
    }
}

// It rides on when they are back elsewhere.
TEST_F(Aboard, NobodyFiresFromWhereTheirBodyLies) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    DcbHandle lorry = Spawn(LORRY);
    Take(hosts, lorry, AT_THE_WHEEL);
    Take(guests, lorry, ON_TOP);
    party.Tick(62);
    host->Hold(ACTION_FORWARD);
    party.Tick(124);
    host->Ask(
        [](DcbHandle who) {
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            player->invulnerable = 0;
            person_Hurt(player, 1000, 0);
        },
        guests);
    FixedVec body;
    auto isBack = [&] {
        // While the guest is dead, each check notes where the body is and asks for a respawn. The
        // first check that finds them alive leaves the last such place in body.
        if (!Look(*host, guests).dead) return true;
        body = PlaceOf(*host, guests);
        guest->Ask([] { client_SendRespawn(0); });
        return false;
    };
    ASSERT_TRUE(party.Until(isBack, 30));
    // Were they back close to the body, firing from there could pass as firing from where they
    // stand.
    EXPECT_GT(Metres(PlaceOf(*host, guests) - body), 20);
    party.Tick(10);
    host->Ask(COUNT_BELIEVED, guests);
    for (bool there : {true, false}) {
        guest->Ask(FIRE_FROM, there ? body : PlaceOf(*host, guests));
        party.Tick(10);
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), !there);
    }
}

// Where they say to be, from where they are, and how far they go in a tick. After that their own program says nothing.
constexpr auto SAY = [](FixedVec aside, FixedVec step) {
    // Lifted only while this report is made, then set again to hold back the program's own
    // reports, which would give the true place. A test that is done with it clears the flag
    // itself.
    client_State.waiting_for_spawn = false;
    PersonDcb real = *player_Local;
    player_Local->pose.position = real.pose.position + aside;
    // The speed told is the difference between the two places, so a step of zero says that they
    // stand still.
    player_Local->previous.position = player_Local->pose.position - step;
    PlayerStateRequest request;
    // Zero means that the state was encoded; otherwise nothing is sent.
    if (net_EncodeClientState(player_Local, &request.record, /*capacity=*/128, SYNC_PLAYER_STATE) == 0)
        net_SendToServer(std::move(request));
    *player_Local = real;
    client_State.waiting_for_spawn = true;
};
constexpr Fixed FASTEST = FIXED_ONE / 5;   // a tick, that counts

// Reports are not sent again: who says nothing for a second may have run on, but not to all sides.
TEST_F(Aboard, NobodyFiresFromBesideTheirWay) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    for (int metres : {0, 6, 10}) {
        host->Ask(COUNT_BELIEVED, guests);
        // The inner Ask works out the step in the guest's program, straight ahead at the full
        // speed that counts.
        guest->Ask(SAY, FixedVec{}, guest->Ask([] { return math_PointAhead({{}, player_Local->pose.yaw}, FASTEST); }));
        // In 62 silent ticks at a fifth of a unit they could have run 12.4 units, so 6 and 10
        // metres are within reach by distance and can be refused only for their direction.
        party.Tick(62);
        guest->Ask(FIRE_FROM_BESIDE, metres);
        party.Tick(10);
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), metres == 0) << metres;
        guest->Ask([] { client_State.waiting_for_spawn = false; });
        party.Tick(62);
    }
}

// Others carry a player on for a moment by the speed that they tell of. In a wall or behind it nobody would hit them,
// while their shots come from before it. The same goes for a parked car, and for a wall behind that.
TEST_F(Aboard, NobodyHidesInAWallBySayingThatTheyRunIntoIt) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    for (bool car : {false, true}) {
        if (car)
            host->Ask(
                [](DcbHandle who, FixedVec at) {
                    // Puts the guest 1.75 units short of the car along y, the way in which they
                    // then say to run.
                    PutAt(who, at - FixedVec{0, FIXED_ONE * 7 / 4, 0});
                },
                guests, PlaceOf(*host, Spawn(JEEP)));
        else
            host->Ask(BUILD_WALL, guests, BESIDE);
        party.Tick(62);
        const Fixed before = PlaceOf(*host, guests).y;
        Fixed farthest = 0;
        for (int tick = 0; tick < 100; ++tick) {
            // Repeated every 20 ticks, so that the claimed speed stays fresh. If nothing stopped
            // them, they would be carried 4 units between two reports.
            if (tick % 20 == 0) guest->Ask(SAY, FixedVec{}, FixedVec{0, FASTEST, 0});
            party.Tick();
            farthest = std::max(farthest, PlaceOf(*host, guests).y - before);
        }
        // They must move a little, or the host would not carry them on at all and the limit below
        // would show nothing.
        EXPECT_GT(farthest, 0);
        EXPECT_LT(farthest, FIXED_ONE * 3 / 4) << car;
        guest->Ask([] { client_State.waiting_for_spawn = false; });
    }
}

// All others see them a moment later than they say, and so would hit nobody: behind a wall, or far off.
TEST_F(Aboard, NobodyIsElsewhereForTheLengthOfAShot) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "moor_tdm.bms"));
    constexpr FixedVec HERE, STANDS, UP{0, 0, 5 * FIXED_ONE / 2};
    struct {
        const char* name;
        FixedVec hidden;
        bool wall, over;
    } const tries[] = {{"a step aside", {0, 3 * FIXED_ONE / 2, 0}, false, false},
                       {"far aside", {0, 10 * FIXED_ONE, 0}, false, false},
                       {"through a wall", {0, 3 * FIXED_ONE / 2, 0}, true, false},
                       {"over it", {0, 3 * FIXED_ONE / 2, 0}, true, true}};
    bool built = false;
    for (const auto& [name, hidden, wall, over] : tries) {
        SCOPED_TRACE(name);
        // Built once and left standing, so the try over it and the checks after the loop have the
        // same wall.
        if (wall && !std::exchange(built, true)) host->Ask(BUILD_WALL, guests, BESIDE);
        guest->Ask(SAY, hidden, STANDS);
        // Long enough for the hidden place to be where everybody has them, before the short visit
        // to the true one.
        party.Tick(186);
        host->Ask(COUNT_BELIEVED, guests);
        // Climbs at the hidden place and comes down at the true one, so that no single report
        // leads through the wall. The way back after the shot runs in the opposite order. No tick
        // passes between these reports.
        if (over)
            for (FixedVec from : {hidden, HERE}) guest->Ask(SAY, from + UP, STANDS);
        guest->Ask(SAY, HERE, STANDS);
        guest->Ask(FIRE_FROM_BESIDE, 0);
        if (over)
            for (FixedVec from : {HERE, hidden}) guest->Ask(SAY, from + UP, STANDS);
        guest->Ask(SAY, hidden, STANDS);
        party.Tick(10);
        // Only the first try is believed: a step of 1.5 units with nothing between. Ten units, or
        // the same step with the wall there, are not.
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), name == tries[0].name);
        guest->Ask(SAY, HERE, STANDS);
        party.Tick(62);
    }
    // The same shot from the same place counts once they have stayed there, so the refusals above
    // came from the sudden change.
    guest->Ask(FIRE_FROM_BESIDE, 0);
    party.Tick(10);
    EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), 1) << "who has stood there for a while";
    for (Fixed up : {FIXED_ONE * 3 / 4, 3 * FIXED_ONE}) {   // a jump, and what looks over a wall
        guest->Ask(SAY, FixedVec{0, 0, up}, STANDS);
        guest->Ask(FIRE_FROM, guest->Ask([] { return player_Local->pose.position; }) + FixedVec{0, 0, up});
        guest->Ask(SAY, HERE, STANDS);
        party.Tick(62);
        // Three quarters of a unit up is still believed, three units are not.
        EXPECT_EQ(host->Ask(COUNT_BELIEVED, guests), up < FIXED_ONE);
    }
}

}   // namespace
