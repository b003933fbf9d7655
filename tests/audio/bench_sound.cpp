// How fast the mixer and the loops of a busy scene are.
#include "audio/banks/sample.h"
#include "audio/banks/sets.h"
#include "audio/game/listener.h"
#include "audio/game/loops.h"
#include "audio/game/sound.h"
#include "audio/mixer/mixer.h"
#include "support/game.h"
#include "support/sound.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/ground.h"
#include <benchmark/benchmark.h>

// One second of all channels at 44,100 Hz. Half of them step by more than a frame, which takes all four taps.
static void Sound_Mix26Channels(benchmark::State& state) {
    SoundRecorder recorder;
    PlayedGame game("island.bms", 0, 0);
    AudioSample* shot = sndtrig_LoadEntrySample(snd_FindSound("RIFLE_FIRE")->layers[0].members[0].entry);
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel)
        aud_PlayOnChannelNow(channel, shot, channel * 10, 100, 0,
                             PITCH_UNCHANGED + static_cast<uint32_t>((channel - 12) * 1000), nullptr);
    std::vector<int16_t> second(2 * 44100);
    for (auto _ : state) mix_Render(second.data(), second.size() * sizeof second[0]);
}
BENCHMARK(Sound_Mix26Channels)->Unit(benchmark::kMillisecond);

// Every slot is taken. Each twelfth is audible, among the village's houses; the others are out of range.
static void Sound_UpdateLoops(benchmark::State& state) {
    SoundRecorder recorder;
    PlayedGame game("island.bms", 0, 0);
    game.Place(-40, -20, 0);
    recorder.Play(game, 70);
    snd_StopAllLoops();
    for (int i = 0; i < LOOP_SLOTS; ++i) {
        FixedPose spoke{snd_Listener.position, i * 0x1234567};
        FixedVec at = math_PointAhead(spoke, (i % 12 == 10 ? 15 + i / 10 : 900) * FIXED_ONE);
        at.z = polytrn_GetGroundHeight(at.x, at.y) + FIXED_ONE;
        snd_LoopObjectSound(&dcb_Static()[static_cast<size_t>(i / 16)], snd_FindSound("LPTRUCK_DRIVE"), at, i % 16, 100,
                            LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, nullptr, 0);
    }
    for (auto _ : state) snd_UpdateLoops(0);
}
BENCHMARK(Sound_UpdateLoops)->Unit(benchmark::kMillisecond);
