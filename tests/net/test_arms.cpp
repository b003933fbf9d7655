// Weapons in a game of several programs: what they do, and what the others see and hear of them.
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/rounds.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/states.h"
#include "combat/wounds/death.h"
#include "core/math/random.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/fire/shots.h"
#include "server/life/death.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/objects/sides.h"
#include "world/sim/collide/parts.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/manager.h"

class ArmsTogether : public Together {
protected:
    void Arm(PartyMember& who, const std::string& weapon) {
        host->Ask(
            [](DcbHandle player, std::string name) {
                ServerPlayerSlot* slot = server_FindSlotByDcb(dcb_FromHandle(player));
                slot->loadoutBlock = loadout_Pack({{name, {5, 5}}});
                server_RearmSlot(slot);
                server_SendLoadout(slot);
            },
            HandleOf(who), weapon);
        party.Tick(40);
        who.Ask([](std::string name) { player_SetCurrentSlot(wpn_SlotNumber(wpn_GetDefByName(name))); }, weapon);
        party.Tick(62);
    }
    // So far before the other's feet, and vulnerable.
    void Put(DcbHandle who, DcbHandle before, double metres) {
        host->Ask(
            [](DcbHandle person, DcbHandle at, double ahead) {
                DCB* player = dcb_FromHandle(person);
                const FixedPose& from = dcb_FromHandle(at)->pose;
                player->pose.position = math_PointAhead({from.position, from.yaw}, math_ToFixed(float(ahead)));
                player->pose.position.z = polytrn_GetGroundHeight(player->pose.position.x, player->pose.position.y);
                sim_ResetMotionState(player);
                player->invulnerable = 0;
            },
            who, before, metres);
    }
    DcbHandle FindMountedGun() {
        return host->Ask([]() -> DcbHandle {
            constexpr int MOUNTED_GUN = 5521;
            for (const DCB& object : dcb_Moving())
                if (object.item && object.item->id == MOUNTED_GUN) return dcb_HandleOf(&object);
            return DCB_NONE;
        });
    }
    void Man(PartyMember& who, DcbHandle gun) {
        Put(HandleOf(who), gun, 4);
        party.Tick(40);
        who.Ask([](DcbHandle at) { dcb_SendSeatChange(player_Local, SEAT_GUNNER, dcb_FromHandle(at)); }, gun);
        party.Tick(90);
        ASSERT_EQ(MountOf(*host, HandleOf(who)), gun);
    }
};

struct Pellets {
    int count = 0;
    Angle heading[32] = {};   // they lose speed and height, but never turn
};
static Pellets LookForPellets(PartyMember& member, const std::string& ammo = "buckshot") {
    return member.Ask(
        [](std::string name) {
            Pellets found;
            for (const Round& round : rounds_GetPool())
                if (round.active && round.ammo == ammo_FindByName(name))
                    found.heading[found.count++] = math_FixedAtan2(round.velocity.y, round.velocity.x);
            std::sort(found.heading, found.heading + found.count);
            return found;
        },
        ammo);
}

TEST_F(ArmsTogether, PelletsFlyAlikeOnAllMachines) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (PartyMember* shooter : {host, guest}) {
        Arm(*shooter, "WPN_SHOTGUN");
        shooter->Ask([] {
            math_RandomB();   // as a grenade does that only one of them has seen
            player_Local->pose.pitch = ANGLE_QUARTER / 3;
        });
        Pellets here, there;
        shooter->Hold(ACTION_FIRE);
        for (int tick = 0; tick < 60 && !(here.count && there.count); ++tick) {
            party.Tick();
            if (!here.count) here = LookForPellets(*host);
            if (!there.count) there = LookForPellets(*guest);
        }
        shooter->Hold(ACTION_FIRE, false);
        ASSERT_EQ(here.count, 9);
        ASSERT_EQ(there.count, 9);
        for (int i = 0; i < 9; ++i)
            EXPECT_NEAR((here.heading[i] - there.heading[i]) / 11930464.7, 0, 0.05) << shooter->Name() << ' ' << i;
        party.Tick(60);
    }
}

// A slow gun would fire at the pace of the weapon that a changed program names.
TEST_F(ArmsTogether, WhoSitsAtAGunFiresNothingElse) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    Man(*guest, FindMountedGun());
    int own = guest->Ask([] { return int{player_Local->weapon_id}; });
    int rifle = guest->Ask([] { return wpn_FindByName("WPN_M4AUTO"); });
    ASSERT_NE(own, rifle);
    static constexpr uint8_t SECOND_BARREL = 0x10;
    for (int named : {rifle, own}) {
        host->Ask([] { server_ClearFiredRounds(); });
        guest->Ask(
            [](int index) {
                net_SendToServer(ShotRequest{.time = client_State.net_tick,
                                             .shooter = dcb_HandleOf(player_Local),
                                             .flags = SHOT_BY_WEAPON | SECOND_BARREL,
                                             .index = static_cast<uint8_t>(index),
                                             .position = player_Local->mounted_on->pose.position});
            },
            named);
        party.Tick(31);
        EXPECT_EQ(host->Ask([] { return server_FiredRounds().size(); }), named == own);
    }
    int flags = host->Ask([]() -> int { return server_FiredRounds().front().flags; });
    EXPECT_EQ(flags & SHOT_BARREL, SECOND_BARREL) << "which the others see smoking";
}

static constexpr auto LAY_CLAYMORE = [](DcbHandle who) {
    DCB* owner = dcb_FromHandle(who);
    FixedPose muzzle{owner->pose.position + FixedVec{0, 0, FIXED_ONE}};
    rounds_Fire({.muzzle = &muzzle, .owner = owner, .ammo = ammo_FindByName("claymore"), .exact = true});
};

TEST_F(ArmsTogether, AGuestsOldestMineGivesWayForBoth) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    Put(guests, hosts, 30);
    party.Tick(40);
    auto list = [](PartyMember& member) {
        return member.Ask([] {
            std::string mines;
            for (const VehicleDcb& object : dcb_Moving())
                if (object.item && object.item->class_tag == std::string("clym"))
                    mines += std::to_string(dcb_HandleOf(&object)) + " ";
            return mines;
        });
    };
    host->Ask(LAY_CLAYMORE, guests);
    party.Tick(150);
    std::string first = list(*host);
    ASSERT_NE(first, "");
    for (int i = 0; i < 20; ++i) {
        host->Ask(LAY_CLAYMORE, guests);
        party.Tick(5);
    }
    party.Tick(150);
    std::string mines = list(*host);
    EXPECT_EQ(std::ranges::count(mines, ' '), 20);
    EXPECT_EQ(mines.find(first), mines.npos);
    EXPECT_EQ(list(*guest), mines);
}

TEST_F(ArmsTogether, AGuestSeesWhereTheirClaymoreHits) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    Put(guests, hosts, 30);
    party.Tick(40);
    host->Ask(LAY_CLAYMORE, guests);
    party.Tick(150);
    DcbHandle charge = host->Ask([]() -> DcbHandle {
        for (DCB& object : dcb_Moving())
            if (object.item && object.ammo == ammo_FindByName("claymore")) {
                object.health = 0;
                return dcb_HandleOf(&object);
            }
        return DCB_NONE;
    });
    ASSERT_NE(charge, DCB_NONE);
    Pellets here, there;
    for (int tick = 0; tick < 60 && !(here.count && there.count); ++tick) {
        party.Tick();
        if (!here.count) here = LookForPellets(*host, "claymoreshrapnel");
        if (!there.count) there = LookForPellets(*guest, "claymoreshrapnel");
    }
    ASSERT_EQ(here.count, 32);
    ASSERT_EQ(there.count, 32);
    for (int i = 0; i < 32; ++i) EXPECT_NEAR((here.heading[i] - there.heading[i]) / 11930464.7, 0, 0.05) << i;
}

// In the next ten seconds, as the viewer has it.
static int CountReloads(Party& party, PartyMember& viewer, DcbHandle who) {
    int reloads = 0;
    bool before = false;
    for (int tick = 0; tick < 620; ++tick) {
        party.Tick();
        bool now = viewer.Ask(
            [](DcbHandle at) {
                const WeaponSlot* held = dcb_FromHandle(at)->weapon;
                return held && held->state == WS_RELOAD;
            },
            who);
        reloads += now && !before;
        before = now;
    }
    return reloads;
}

TEST_F(ArmsTogether, APlayersReloadIsSeenAndHeardOnce) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (PartyMember* who : {host, guest}) {
        Arm(*who, "WPN_M4AUTO");
        who->Hold(ACTION_FIRE);
        party.Tick(20);
        who->Hold(ACTION_FIRE, false);
        party.Tick(60);
        who->Press(ACTION_RELOAD);
        EXPECT_EQ(CountReloads(party, who == host ? *guest : *host, HandleOf(*who)), 1) << who->Name();
    }
}

TEST_F(ArmsTogether, SoAreASoldiers) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_coop.bms"));
    DcbHandle soldier = host->Ask([]() -> DcbHandle {
        game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
        for (PersonDcb& person : dcb_People())
            if (person.item && !(person.flags & (DCB_PLAYER | DCB_DEAD)) && person.weapon && person.weapon->weapon) {
                person.weapon->loaded = 0;
                return dcb_HandleOf(&person);
            }
        return DCB_NONE;
    });
    ASSERT_NE(soldier, DCB_NONE);
    host->Ask([](DcbHandle at) { wpn_RequestReload(dcb_FromHandle(at)->weapon); }, soldier);
    EXPECT_EQ(CountReloads(party, *guest, soldier), 1);
    guest->Ask([](DcbHandle at) { dcb_FromHandle(at)->weapon->loaded = 0; }, soldier);
    EXPECT_EQ(CountReloads(party, *guest, soldier), 0) << "his rounds are counted by the host";
}

TEST_F(ArmsTogether, WhoeverDiesLetsGoOfTheRifle) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    PartyMember& third = party.Join("Zoe");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(third); }));
    auto expectEmptyHands = [&](DcbHandle who, const char* when) {
        for (PartyMember* viewer : {host, guest, &third}) {
            bool holds = viewer->Ask([](DcbHandle at) { return wpn_InHand(dcb_FromHandle(at)) != nullptr; }, who);
            EXPECT_FALSE(holds) << viewer->Name() << " sees it in hand " << when;
        }
    };
    for (PartyMember* member : {guest, host}) {
        DcbHandle who = HandleOf(*member);
        host->Ask(
            [](DcbHandle at) {
                dcb_FromHandle(at)->invulnerable = 0;
                person_Hurt(dcb_AsPerson(dcb_FromHandle(at)), 10000, ANIM_DEATH_BULLET);
            },
            who);
        party.Tick(100);
        expectEmptyHands(who, "after the death");
        member->Ask(
            [] { client_SendLoadout(player_Local->team, 0, loadout_Pack({{"WPN_M4AUTO"}}), player_State.selected); });
        party.Tick(40);
        expectEmptyHands(who, "after a choice for the other side");
    }
}

TEST_F(ArmsTogether, AGuestKnowsTheRoundsOfAGunThatOthersHaveFired) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle gun = FindMountedGun();
    auto rounds = [&](PartyMember& member) {
        return member.Ask([](DcbHandle at) { return dcb_FromHandle(at)->gun.loaded + dcb_FromHandle(at)->gun.carried; },
                          gun);
    };
    int full = rounds(*host);
    for (PartyMember* who : {host, guest}) {
        ASSERT_NO_FATAL_FAILURE(Man(*who, gun));
        EXPECT_EQ(rounds(*who), rounds(*host));
        who->Hold(ACTION_FIRE);
        party.Tick(100);
        who->Hold(ACTION_FIRE, false);
        party.Tick(90);
        EXPECT_LT(rounds(*host), full - 10);
        EXPECT_EQ(rounds(*who), rounds(*host));
        host->Ask([](DcbHandle at) { dcb_ServerDismount(dcb_FromHandle(at)); }, HandleOf(*who));
        party.Tick(40);
    }
}

// Their own program moves them, the host's follows: a medic finds them where their comrades see them.
TEST_F(ArmsTogether, WhoFallsAgainstAWallLiesBeforeItForAll) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    FixedVec stood = host->Ask(
        [](DcbHandle who) {
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            DCB* house =
                &*std::ranges::find_if(dcb_Static(), [](const DCB& o) { return o.item && o.first_fader >= 0; });
            FixedVec outside, wall = house->pose.position + FixedVec{0, 0, FIXED_ONE};
            math_TransformFixed(sim_GetObjectMatrix(house), {0, 12 * FIXED_ONE, FIXED_ONE}, &outside);
            rounds_HitTestSegment(player, outside, &wall);
            FixedVec before = wall + math_Scale(math_Normalized(outside - wall), FIXED_ONE / 2);
            before.z = polytrn_GetGroundHeight(before.x, before.y);
            player->pose = {before, house->pose.yaw + ANGLE_QUARTER, 0, 0};   // back to the wall
            sim_ResetMotionState(player);
            player->invulnerable = 0;
            return before;
        },
        guests);
    party.Tick(60);
    host->Ask(
        [](DcbHandle who) {
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            person_Hurt(player, 10000, dcb_PickAnimation(player, HIT_KNIFE, /*index=*/0, 0));
        },
        guests);
    party.Tick(200);
    for (PartyMember* viewer : {host, guest})
        EXPECT_GT(Metres(PlaceOf(*viewer, guests) - stood), 0.4) << viewer->Name();
    EXPECT_LT(Metres(PlaceOf(*host, guests) - PlaceOf(*guest, guests)), 0.25);
}

// The dead send no reports: the host lets them fall itself.
TEST_F(ArmsTogether, WhoDiesInTheAirComesDownForAll) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    Put(guests, hosts, 12);
    party.Tick(60);
    FixedVec stood = PlaceOf(*host, guests);
    host->Ask(
        [](DcbHandle who) {
            PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
            player->pose.position.z += 5 * FIXED_ONE;
            sim_ResetMotionState(player);
        },
        guests);
    party.Tick(14);
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    party.Tick(150);
    for (PartyMember* viewer : {host, guest})
        EXPECT_LT(Metres(PlaceOf(*viewer, guests) - stood), 0.5) << viewer->Name();
}

// Those that somebody dropped, as the viewer has them.
static int CountWeaponsOnTheGround(PartyMember& viewer) {
    return viewer.Ask([] {
        auto lies = [](const DCB& object) { return object.item && object.powerup.def && object.placed; };
        return static_cast<int>(std::ranges::count_if(dcb_Moving(), lies));
    });
}

TEST_F(ArmsTogether, WhoDiesAtAGunLeavesTheRifleBesideIt) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    DcbHandle gun = FindMountedGun();
    for (int dropped = 0; PartyMember * who : {host, guest}) {
        ASSERT_NO_FATAL_FAILURE(Man(*who, gun));
        host->Ask([](DcbHandle at) { person_Hurt(dcb_AsPerson(dcb_FromHandle(at)), 10000, ANIM_DEATH_BULLET); },
                  HandleOf(*who));
        party.Tick(100);
        ++dropped;
        for (PartyMember* viewer : {host, guest})
            EXPECT_EQ(CountWeaponsOnTheGround(*viewer), dropped) << who->Name() << " fell, " << viewer->Name();
    }
}

// Over the ground, of the one that somebody has dropped; none: -1.
static float HeightOfTheDropped(PartyMember& viewer) {
    return viewer.Ask([] {
        for (const DCB& object : dcb_Moving()) {
            const FixedVec& at = object.pose.position;
            if (object.item && object.powerup.def && (object.placed || object.velocity != FixedVec{}))
                return math_ToFloat(at.z - polytrn_GetGroundHeight(at.x, at.y));
        }
        return -1.0f;
    });
}

TEST_F(ArmsTogether, TheWeaponOfTheDeadFallsBeforeAllEyes) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    Put(guests, hosts, 12);
    party.Tick(60);
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    struct {
        float highest = 0, last = -1;
    } seen[2];
    for (int tick = 0; tick < 100; ++tick) {
        party.Tick();
        for (PartyMember* viewer : {host, guest}) {
            auto& fall = seen[viewer == guest];
            float height = HeightOfTheDropped(*viewer);
            if (fall.last >= 0) {
                EXPECT_NEAR(height, fall.last, 0.2f) << viewer->Name() << " sees it leap, " << tick;
            }
            fall.highest = std::max(fall.highest, height);
            fall.last = height;
        }
    }
    for (const auto& fall : seen) {
        EXPECT_GT(fall.highest, 1);
        EXPECT_NEAR(fall.last, 0, 0.1f);
    }
}

static bool bled;   // in the member

// All have the number of one side, but nobody has a comrade.
// Some classes bear more than others.
TEST_F(ArmsTogether, WhoIsUnhurtIsSoInTheNextClass) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto lacks = [&](int characterClass) {
        return host->Ask(
            [](DcbHandle who, int next) {
                DCB* player = dcb_FromHandle(who);
                server_SetClass(server_FindSlotByDcb(player), next);
                return dcb_GetMaxHealth(player) - player->health;
            },
            HandleOf(*guest), characterClass);
    };
    for (int characterClass = FIRST_CLASS; characterClass <= LAST_CLASS; ++characterClass)
        EXPECT_EQ(lacks(characterClass), 0) << characterClass;
    host->Ask([](DcbHandle who) { dcb_FromHandle(who)->health = 10; }, HandleOf(*guest));
    EXPECT_GT(lacks(FIRST_CLASS), 0);
}

TEST_F(ArmsTogether, AnotherClassIsNoWound) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    int hurt = 0;
    for (int next : {5, 8, 9, 8}) {   // a medic and an engineer stand more than a rifleman
        host->Ask([](DcbHandle who) { server_FindSlotByDcb(dcb_FromHandle(who))->entryFlags |= ENTRY_FREE_LOADOUT; },
                  guests);
        guest->Ask([](int c) { client_SendLoadout(player_Local->team, c, loadout_Pack({{"WPN_M4AUTO"}}), 0); }, next);
        for (int tick = 0; tick < 40; ++tick) {
            party.Tick();
            hurt = std::max(hurt, guest->Ask([] { return player_State.hurt; }));
        }
        ASSERT_EQ(guest->Ask([] { return player_Local->character_class; }), next);
    }
    EXPECT_EQ(hurt, 0);
}

TEST_F(ArmsTogether, WithoutSidesOneSparesOnlyOneself) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto fights = [](DcbHandle other) {
        return AreEnemies(player_Local, dcb_FromHandle(other)) && !AreComrades(player_Local, dcb_FromHandle(other));
    };
    EXPECT_TRUE(host->Ask(fights, guests));
    EXPECT_TRUE(guest->Ask(fights, hosts));

    EXPECT_FALSE(host->Ask([] {
        game_Match.mpattrib |= RULE_NO_FRIENDLY_FIRE;
        return rounds_IsProtectedHit(player_Local, player_Local);
    })) << "one's own grenade hurts, friendly fire or not";
    host->Ask([] { game_Match.mpattrib &= ~RULE_NO_FRIENDLY_FIRE; });

    Put(guests, hosts, 5);
    party.Tick(40);
    host->Ask(
        [](DcbHandle at) {
            ptl_Manager->event_hook = [](_ParticleManager&, ParticleEvent event, const void* object, void*) {
                if (event == PTL_EVENT_EFFECT_CREATED)
                    bled |=
                        std::string(static_cast<const ParticleEffect*>(object)->def->GetId()) == "Effect_BullVFlesh";
                return true;
            };
            FixedVec chest;
            dcb_GetAimPoint(&chest, dcb_FromHandle(at));
            FixedPose muzzle{player_Local->pose.position + FixedVec{0, 0, FIXED_ONE}};
            FixedVec way = chest - muzzle.position;
            muzzle.yaw = math_FixedAtan2(way.y, way.x);
            muzzle.pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
            rounds_Fire(
                {.muzzle = &muzzle, .owner = player_Local, .ammo = ammo_FindByName("RIFLE_556"), .exact = true});
        },
        guests);
    party.Tick(5);
    EXPECT_TRUE(host->Ask([] { return bled; })) << "an enemy bleeds at the first hit";
    host->Ask(
        [](DcbHandle at) {
            DCB* enemy = dcb_FromHandle(at);
            enemy->health = 40;
            player_Local->character_class = FIRST_CLASS;   // the medic
            rounds_QueueExplosion(ammo_GetDef(ammo_FindByName("MEDPACK")), enemy->pose, player_Local, nullptr, 0);
        },
        guests);
    party.Tick(5);
    EXPECT_EQ(Look(*host, guests).health, 40) << "no first aid for an enemy";
    Put(guests, hosts, -20);
    party.Tick(40);

    host->Ask([] {
        FixedPose muzzle{player_Local->pose.position + FixedVec{0, 0, FIXED_ONE}, player_Local->pose.yaw};
        rounds_Fire({.muzzle = &muzzle, .owner = player_Local, .ammo = ammo_FindByName("claymore"), .exact = true});
    });
    party.Tick(150);
    auto find = []() -> DcbHandle {
        for (const DCB& object : dcb_Moving())
            if (object.item && object.ammo == ammo_FindByName("claymore")) return dcb_HandleOf(&object);
        return DCB_NONE;
    };
    DcbHandle claymore = host->Ask(find);
    ASSERT_NE(claymore, DCB_NONE);
    Put(hosts, claymore, 3);
    party.Tick(62);
    EXPECT_EQ(host->Ask(find), claymore) << "the host's own";
    Put(hosts, claymore, -20);
    Put(guests, claymore, 3);
    party.Tick(62);
    EXPECT_EQ(host->Ask(find), DCB_NONE);
    EXPECT_TRUE(Look(*host, guests).dead);
    EXPECT_EQ(host->Ask([](DcbHandle who) { return server_FindSlotByDcb(dcb_FromHandle(who))->waits.medic; }, guests),
              0)
        << "nobody would come to help";
}
