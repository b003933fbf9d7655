// The island with somebody listening, and the scenes that both the tests and ./check sounds play on it.
#pragma once
#include "audio/files.h"
#include "audio/game/listener.h"
#include "audio/game/loops.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/music/music.h"
#include "audio/sources/engines.h"
#include "game/actions/actions.h"
#include "game/ticks.h"
#include "input/input.h"
#include "support/game.h"
#include "support/sound.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include <functional>

inline constexpr int GUARD_SSN = 10, TRUCK_SSN = 100, HOUSE_SSN = 202;
inline constexpr FixedVec SKY{0, 0, 500 * FIXED_ONE};   // nothing stands in a sound's way up here

inline FixedVec InSky(double east, double north = 0) {
    return SKY + FixedVec{math_ToFixed(east), math_ToFixed(north), 0};
}

struct Stage {
    explicit Stage(const GameSettings& settings = {}, AudioSettings audio = {})
        : recorder(audio), game("island.bms", 0, 0, false, settings) {
        cam_SetTarget(game.player, CAMERA_EYES);   // as the first frame that is drawn would
    }

    // The world stands still and is silent, the listener looks east from the sky, and the test tones are there.
    void Empty() {
        game.Play(2);
        Music_Stop();
        snd_Reset();
        WriteToneBank();
        file_SetPreferDisk(true);
        snd_LoadBank("tone.sbk", 0);
        snd_Listener = {};
        snd_SetListener({SKY});
    }
    ~Stage() { file_SetPreferDisk(false); }

    // Ticks without the game: `ask` requests their loops.
    Recording Loops(int ticks, const std::function<void(int tick)>& ask) {
        Recording all;
        for (int i = 0; i < ticks; ++i) {
            ask(i);
            snd_UpdateLoops(++loopTick);
            all.Append(recorder.Take(0.016));
        }
        return all;
    }

    DCB* Vehicle(const char* profileName) {
        DCB* truck = dcb_FindBySsn(TRUCK_SSN);
        std::snprintf(truck->item->sound_profile, sizeof truck->item->sound_profile, "%s", profileName);
        itm_BindSounds();
        truck->previous = truck->pose = {InSky(12)};
        return truck;
    }

    // At 30 m/s from 45 m on the left to 45 m on the right, 8 m ahead.
    Recording Passing() {
        constexpr FixedVec SPEED{0, -30 * FIXED_ONE / 62, 0};
        return Loops(186, [&](int tick) {
            snd_LoopObjectSound(&dcb_Static()[0], snd_FindSound("TONE"), InSky(8, 45 - tick * 30.0 / 62), 0, 2,
                                LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, &SPEED, 0);
        });
    }

    // The player stands before a guard, who may now see them. Nothing hurts them.
    void ShowToGuard() {
        game.player->flags |= DCB_INDESTRUCTIBLE;
        game.EndTruce();
        FixedVec before = math_PointAhead(dcb_FindBySsn(GUARD_SSN)->pose, 7 * FIXED_ONE);
        game.Place(math_ToFloat(before.x), math_ToFloat(before.y), 0);
    }

    // In the village, with all its guards shooting, the player empties a magazine, and a grenade bursts nearby.
    Recording Firefight() {
        ShowToGuard();
        Recording all = recorder.Play(game, 4 * TICKS_PER_SECOND);
        game.Place(-36, -16, 0);
        all.Append(recorder.Play(game, 6 * TICKS_PER_SECOND));
        inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
        all.Append(recorder.Play(game, 2 * TICKS_PER_SECOND));
        snd_Play3DAt(snd_FindSound("EXPLO_GRENADE"), game.player->pose.position + FixedVec{0, 8 * FIXED_ONE, 0});
        all.Append(recorder.Play(game, 2 * TICKS_PER_SECOND));
        inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
        return all;
    }

    SoundRecorder recorder;
    PlayedGame game;
    int loopTick = 0;
};

// From the landing to a house, with the player's own commands, which also fire, reload, jump and open the door.
// `tick` runs one tick with these commands.
inline void WalkToTheHouse(PlayedGame& game, const std::function<void(std::initializer_list<int>)>& tick) {
    auto hold = [&](int ticks, std::initializer_list<int> commands) {
        while (ticks-- > 0) tick(commands);
    };
    auto goTo = [&](float ahead, float left) {
        FixedVec goal;
        math_TransformFixed(sim_GetObjectMatrix(game.FindStatic(HOUSE_SSN)),
                            {math_ToFixed(ahead), math_ToFixed(left), 0}, &goal);
        for (int ticks = 0; ticks < 3000; ++ticks) {
            FixedVec way = goal - game.player->pose.position;
            if (math_Length2D(way.x, way.y) < FIXED_ONE / 3) return;
            Angle off = math_FixedAtan2(way.y, way.x) - game.player->pose.yaw;
            bool blocked = game.player->moving_ticks > 30 && math_Length(game.player->velocity) < FIXED_ONE / 50;
            if (blocked) hold(50, {ACTION_STRAFE_RIGHT});
            int turn = off > 0 ? ACTION_TURN_LEFT : ACTION_TURN_RIGHT;
            if (std::abs(int64_t{off}) < 0x2000000)
                tick({ACTION_FORWARD});
            else if (std::abs(int64_t{off}) < 0x8000000)
                tick({ACTION_FORWARD, turn});
            else
                tick({turn});
        }
    };
    hold(100, {});
    hold(60, {ACTION_FORWARD});
    hold(30, {});
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    hold(20, {});
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    hold(60, {});
    hold(1, {ACTION_RELOAD});
    hold(170, {});
    hold(1, {ACTION_JUMP});
    hold(90, {});
    goTo(9, -6);
    goTo(8, -1);
    goTo(4.2f, -1);
    hold(30, {});
    hold(1, {ACTION_USE});
    hold(70, {});
}
