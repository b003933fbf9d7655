// What the players of one match hear of each other, and what is left of the world meanwhile.
#include "audio/banks/sample.h"
#include "audio/mission.h"
#include "audio/mixer/channels.h"
#include "audio/voices/voices.h"
#include "combat/rules/spectator.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "missions/save/save.h"
#include "net/client/talk/calls.h"
#include "net/messages/fireteams.h"
#include "net/session/joining/lan.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "support/sound.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"
#include "world/sim/view/camera.h"
#include <cmath>
#include <map>
#include <new>
#include <numbers>

// Measures how far a steady tone sinks while a radio call or a dialogue sounds, and which flag
// announcement reaches each player. Listen takes one reading in the program it runs in; Hear takes
// one after each party tick and adds them up as seconds. A sunken tone is judged against the
// loudest reading so far, so a test has to listen to some quiet before speech begins. FallenFlag
// reuses the party but asks which announcer lines are sounding.
struct Heard {
    bool speech;    // over the radio or in a dialogue
    double world;   // dB
};

// The world is a tone that the game has nothing near, on the last channel for loops.
static Heard Listen() {
    constexpr double HERTZ = 14000;
    constexpr int CHANNEL = CHANNEL_FIRST_POOL - 1;
    // A tenth of a second at 44100 a second, which holds exactly 1400 waves of 14000 Hz, so the
    // loop closes without a click.
    constexpr uint32_t FRAMES = 4410;
    static SoundRecorder recorder;
    static AudioSample* tone = [] {
        // Header, 16-bit samples and guard bytes share one block, and the empty brackets zero it,
        // so the guard stays silent. The static pointer keeps the block for as long as the program
        // runs.
        auto* bytes = new uint8_t[sizeof(AudioSample) + FRAMES * 2 + SAMPLE_GUARD_BYTES]();
        auto* sample = new (bytes) AudioSample{.frames = FRAMES, .rate_step = aud_RateStep(44100)};
        for (uint32_t i = 0; i < FRAMES; ++i)
            reinterpret_cast<int16_t*>(sample->Data())[i] =
                static_cast<int16_t>(8000 * std::sin(2 * std::numbers::pi * HERTZ * i / 44100));
        return sample;
    }();
    if (!cam_View.target) cam_SetTarget(player_Local, CAMERA_EYES);   // as the first frame that is drawn would
    // Starts the tone only where the channel has lost it. Restarting it at every reading would
    // disturb the level that is measured.
    if (aud_GetLiveRequest(CHANNEL).sample != tone)
        aud_PlayOnChannelNow(CHANNEL, tone, 0, 255, 0, PITCH_UNCHANGED, /*key=*/tone);
    double world = recorder.Take(0.016).LevelAt(HERTZ);
    return {aud_GetLiveRequest(CHANNEL_RADIO).sample || aud_GetLiveRequest(CHANNEL_DIALOGUE).sample, world};
}

class HeardTogether : public Together {
protected:
    struct Seconds {
        double speech = 0, hushed = 0;
    };
    // In so many seconds; `ask` runs before each tick.
    Seconds Hear(
        PartyMember& who, int seconds, const std::function<void()>& ask = [] {}) {
        constexpr double HUSHED = 4;   // dB
        Seconds heard;
        for (int tick = 0; tick < seconds * TICKS_PER_SECOND; ++tick) {
            ask();
            party.Tick();
            Heard now = who.Ask([] { return Listen(); });
            loudest = std::max(loudest, now.world);
            heard.speech += now.speech ? 1.0 / TICKS_PER_SECOND : 0;
            // With a loudest reading of -20, a tick at -25 counts as hushed and one at -24 does
            // not. The peak is raised first, so a new loudest tick cannot count.
            heard.hushed += now.world < loudest - HUSHED ? 1.0 / TICKS_PER_SECOND : 0;
        }
        return heard;
    }

    // Lasts from one Hear to the next within a test, and does not know who listened. Each test
    // therefore keeps to one listener.
    double loudest = -120;   // the world, as it is without speech
};

TEST_F(HeardTogether, TheWorldMakesWayForTheRadioAndIsNotSilencedByWhoeverCallsWithoutEnd) {
    Begin(/*badLine=*/false, "arena_coop.bms");
    // Two quiet seconds set the peak that the later readings are held against.
    EXPECT_EQ(Hear(*host, 2).hushed, 0);
    guest->Ask([] { client_SendRadio(7); });
    Seconds call = Hear(*host, 4);
    EXPECT_GT(call.speech, 0.5);
    EXPECT_NEAR(call.hushed, call.speech, 0.3);

    auto calls = [this] { guest->Ask([] { client_SendRadio(7); }); };
    auto recruits = [this] { guest->Ask([] { net_SendToServer(RecruitRequest{client_State.slot, 0}); }); };
    // The two lambdas differ in type, so both are wrapped to fit one list.
    for (const std::function<void()>& ask : {std::function<void()>(calls), std::function<void()>(recruits)}) {
        // Asked anew before every tick for twelve seconds, yet speech and hush must each stay
        // under half of that.
        Seconds heard = Hear(*host, 12, ask);
        EXPECT_GT(heard.speech, 1);
        EXPECT_LT(heard.speech, 6);
        EXPECT_LT(heard.hushed, 6);
    }
}

TEST_F(HeardTogether, WhoOnlyWatchesHearsBothSides) {
    Begin(/*badLine=*/false, "arena_tdm.bms");
    host->Ask([] { cfg_Settings.mpnumspectatorsmax = 1; });
    PartyMember& watcher = party.Join("Wes");
    watcher.Ask([] { net_JoinTarget.only_watches = true; });
    ASSERT_TRUE(
        party.Until([&] { return watcher.Ask([] { return client_State.entered && client_State.spectator; }); }));
    EXPECT_EQ(Hear(watcher, 2).hushed, 0);
    for (PartyMember* caller : {host, guest}) {
        // The lambda runs in the watcher's program, so the caller goes there as a handle and is
        // looked up in that program's own objects.
        watcher.Ask([](DcbHandle who) { spectator_Follow(dcb_FromHandle(who)); }, HandleOf(*caller));
        party.Tick(62);
        caller->Ask([] { client_SendRadio(7); });
        Seconds call = Hear(watcher, 4);
        EXPECT_GT(call.speech, 0.5) << caller->Name();
        EXPECT_NEAR(call.hushed, call.speech, 0.3) << caller->Name();
    }
}

TEST(HeardAlone, TheWorldMakesWayAfterALoadAsBefore) {
    PlayedGame game("tarn1.bms", 0, 0);
    save_DeleteAll();
    double loudest = Listen().world;
    for (bool loads : {false, true}) {
        snd_PlayDialogue(3);
        game.Play(TICKS_PER_SECOND / 2);
        if (loads) {   // in the middle of a line, which it cuts off
            ASSERT_TRUE(save_SaveToSlot(NEXT_SLOT, ""));
            save_RequestLoadSlot(1);
        }
        // Counted in ticks here, not in seconds, so the tolerance of 20 below is 20 ticks.
        int speech = 0, hushed = 0;
        for (int tick = 0; tick < 10 * TICKS_PER_SECOND; ++tick) {
            game.Play(1);
            snd_UpdateFrame();
            Heard now = Listen();
            // The peak is kept over both passes: a world that stayed quiet after the load would
            // count as hushed throughout, and no longer match the speech.
            loudest = std::max(loudest, now.world);
            speech += now.speech;
            hushed += now.world < loudest - 4;
        }
        EXPECT_GT(speech, TICKS_PER_SECOND) << loads;
        EXPECT_NEAR(hushed, speech, 20) << loads;
    }
    save_DeleteAll();
}

// HearWhoDrops turns a place in LINES into one of these by adding one, so both must keep the same
// order. NOBODY_DROPS has to stay zero and lowest for the maximum taken in the test.
enum Dropper { NOBODY_DROPS, THEY_THEMSELVES, THEIR_SIDE, ANOTHER };

// By whom a flag has just fallen, as the announcer says it there.
static Dropper HearWhoDrops() {
    Listen();
    static constexpr const char* LINES[] = {"FLAG_VXDO_P", "FLAG_VXDO_T", "FLAG_VXDO_OT"};
    for (int i = 0; i < 3; ++i)
        if (test_IsSounding(LINES[i]) && test_IsSounding("FLAG_DO_P")) return static_cast<Dropper>(i + 1);
    return NOBODY_DROPS;
}

class FallenFlag : public HeardTogether, public testing::WithParamInterface<const char*> {};

TEST_P(FallenFlag, IsHeardByAll) {
    Begin(/*badLine=*/false, GetParam());
    PartyMember& mate = party.Join("Ann");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(mate); }));
    host->Ask(
        [](DcbHandle who) {
            // Slot 2 is Ann, who joined third. In a team game she goes to the guest's side, so
            // that she can hear it called her own.
            if (game_IsTeamGame()) server_SetPlayerTeam(server_Slots()[2].player, dcb_FromHandle(who)->team);
        },
        guests);
    // Presses respawn after each check that fails; the comma makes that branch false, so the
    // waiting goes on.
    ASSERT_TRUE(party.Until([&] { return IsPlaying(mate) || (mate.Press(ACTION_RESPAWN), false); }));
    for (PartyMember* member : {host, guest, &mate})
        member->Ask([] { return HearWhoDrops(); });   // from now on it has a mixer
    host->Ask(
        [](DcbHandle who) {
            for (DCB& flag : dcb_Moving())
                if (flag.item && gametype_IsFlagItem(flag.item->id) && !flag.carrier) {
                    PersonDcb* player = dcb_AsPerson(dcb_FromHandle(who));
                    player->pose.position = flag.pose.position + FixedVec{12 * FIXED_ONE, 0, 0};   // far from home
                    // Otherwise the blow further down might not kill, and no flag would fall.
                    player->invulnerable = 0;
                    sim_ResetMotionState(player);
                    return dcb_AttachCarried(player, &flag);
                }
        },
        guests);
    party.Tick(40);
    ASSERT_TRUE(host->Ask([](DcbHandle who) { return dcb_FromHandle(who)->carried != nullptr; }, guests));
    host->Ask([](DcbHandle who) { person_Hurt(dcb_AsPerson(dcb_FromHandle(who)), 10000, ANIM_DEATH_BULLET); }, guests);
    std::map<PartyMember*, Dropper> heard;
    for (int tick = 0; tick < 62; ++tick) {
        party.Tick();
        // A missing entry starts as NOBODY_DROPS, and the maximum keeps a line that was heard in
        // one tick from being wiped out by the silent ticks after it.
        for (PartyMember* member : {host, guest, &mate})
            heard[member] = std::max(heard[member], member->Ask([] { return HearWhoDrops(); }));
    }
    EXPECT_EQ(heard[guest], THEY_THEMSELVES);
    EXPECT_EQ(heard[host], ANOTHER);
    EXPECT_EQ(heard[&mate], host->Ask([] { return game_IsTeamGame(); }) ? THEIR_SIDE : ANOTHER);
}

INSTANTIATE_TEST_SUITE_P(Games, FallenFlag, testing::Values("arena_ctf.bms", "arena_fb.bms", "arena_fm.bms"));

TEST_F(HeardTogether, GuestsHearAMissionsDialogues) {
    Begin(/*badLine=*/false, "tarn1.bms");
    Hear(*guest, 1);
    host->Ask([] { snd_PlayDialogue(3); });
    Seconds heard = Hear(*guest, 12);
    EXPECT_GT(heard.speech, 1);
    EXPECT_GT(heard.hushed, 1);
}
