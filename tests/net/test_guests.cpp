// What guests are told of a mission's events.
#include "missions/events.h"
#include "missions/events/facts/outcome.h"
#include "missions/events/vocabulary.h"
#include "net/together.h"
#include "world/env/environment.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/particles.h"

TEST(GuestsAndEvents, WhoComesInReadsTheObjectivesThatAreOpen) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_coop.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    host.Ask([] { evt_MeetWinCondition(1); });
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }));
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Clear the farm."); }, 5));
    EXPECT_FALSE(vic.HasRead("Clear the square."));
}

TEST(GuestsAndEvents, AServerWithoutAPlayerSpeaksToThem) {
    Party party;
    PartyMember& server = party.Host({.mission = "tarn3.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }));
    party.Tick(62);
    DcbHandle moved = server.Ask([] {
        int marker = dcb_AsMarker(dcb_FindBySsn(1150))->effect_key;
        DCB* house = &*std::ranges::find_if(dcb_Static(), [](const DCB& object) { return object.item && object.ssn; });
        evt_RunAction({.type = ACT_TEXT, .a = 1});
        evt_RunAction({.type = ACT_DIALOGUE, .a = 1});
        evt_RunAction({.type = ACT_EFFECT, .a = marker});
        evt_RunAction({.type = ACT_SSN_MOVE, .a = house->ssn, .b = marker});
        return dcb_HandleOf(house);
    });
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("The pilot is the other way."); }, 5));
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("Our pilot is in the house"); }, 5));
    EXPECT_EQ(PlaceOf(vic, moved), PlaceOf(vic, vic.Ask([] { return dcb_HandleOf(dcb_FindBySsn(1150)); })));
    auto burns = [] { return ptl_IsEffectLive(dcb_AsMarker(dcb_FindBySsn(1150))->effect); };
    EXPECT_TRUE(vic.Ask(burns));
    PartyMember& mara = party.Join("Mara");   // comes later
    ASSERT_TRUE(party.Until([&] { return IsPlaying(mara); }));
    party.Tick(62);
    EXPECT_TRUE(mara.Ask(burns));
}

TEST(GuestsAndEvents, ATextNamesTheKeysOfWhoReadsIt) {
    Party party;
    PartyMember& server = party.Host({.mission = "tarn1.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }));
    party.Tick(62);
    server.Ask([] { evt_RunAction({.type = ACT_TEXT, .a = 2}); });
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("W, A, S and D walk, the mouse looks about."); }, 5));
}

TEST(Weather, GuestsSeeThatOfTheHost) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    host.Ask([] {
        for (EnvParam* p : {&envState.FogDist, &envState.Overcast}) p->maxStep = 256;
        envState.FogDist.current = envState.FogDist.target = 150 * FIXED_ONE;
        envState.Overcast.current = envState.Overcast.target = FIXED_ONE / 2;
        weather_SetKind(WEATHER_SNOW);
    });
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }));
    party.Tick(20);
    EXPECT_EQ(vic.Ask([] { return envState.FogDist.current; }), 150 * FIXED_ONE);
    EXPECT_EQ(vic.Ask([] { return weather_GetSetting().kind; }), WEATHER_SNOW);
    auto overcast = [] { return envState.Overcast.current; };
    EXPECT_EQ(vic.Ask(overcast), FIXED_ONE / 2);
    host.Ask([] { envState.Overcast.target = FIXED_ONE, envState.Overcast.maxStep = FIXED_ONE / 2 / 620; });
    party.Tick(310);
    EXPECT_NEAR(host.Ask(overcast), FIXED_ONE * 3 / 4, 500);
    EXPECT_NEAR(vic.Ask(overcast), host.Ask(overcast), 4000) << "the sky clouds over in the same ten seconds";
}
