// The game's thread against the running device's. ./check threads builds this file under the thread sanitizer; under
// the others it finds samples that are read after they were freed.
#include "audio/banks/sets.h"
#include "audio/files.h"
#include "audio/mixer/mixer.h"
#include "audio/mixer/reverb.h"
#include "audio/music/music.h"
#include "audio/output.h"
#include "core/system.h"
#include <gtest/gtest.h>
#include <random>
#include <thread>

TEST(Threads, EverythingAtRandomAgainstTheRunningDevice) {
    file_SetPreferDisk(true);
    sys_SetRunInBackground(true);
    WriteToneBank();
    WriteToneMusic(MUSIC_ADPCM);
    file_Replace("tone.bin", Assembled(BOTH_SEGMENTS));
    SndTrigBank bank;
    ASSERT_TRUE(sndtrig_OpenBank("tone.sbk", &bank));
    aud_Restart({});
    ASSERT_TRUE(aud_IsRunning());

    std::mt19937 chance(1);
    auto below = [&chance](uint32_t count) { return static_cast<int>(chance() % count); };
    OwnedSample own = SampleOf(Tone(700, 300));
    AudioHandle handle = 0;
    // It goes on until the device has been seen to finish so many sounds, however busy the machine is.
    int finished = 0;
    OwnedSample blip = SampleOf({1, 2, 3});
    AudioHandle witness = 0;
    for (int round = 0; finished < 80; ++round) {
        ASSERT_LT(round, 2'000'000) << "the device asks for nothing";
        if (!aud_IsHandleValid(witness)) {
            witness = aud_PlayOnChannel(CHANNEL_DIALOGUE, blip.get(), 0, 255, 0, PITCH_UNCHANGED, nullptr);
            if (++finished % 20 == 0) aud_Restart({2 + below(7), below(2) ? 22050 : 44100});
        }
        int channel = below(5) ? CHANNEL_FIRST_LOOP + below(22) : CHANNEL_RADIO;
        auto pitch = static_cast<uint32_t>(below(0x40000));
        // clang-format off
        switch (below(17)) {
        case 0:  handle = aud_PlaySound(own.get(), below(256), below(256), 0, pitch, &bank); break;
        case 1:  handle = aud_PlayOnChannelNow(channel, own.get(), below(256), 255, 0, pitch, nullptr); break;
        case 2:  aud_QueueOnChannel(channel, {own.get(), pitch}); break;
        case 3:  aud_SetHandleParams(handle, below(256), below(256), 0, pitch); break;
        case 4:  aud_StopHandle(handle); break;
        case 5:  aud_StopChannel(channel); break;
        case 6:  own = SampleOf(Tone(700, 1 + static_cast<size_t>(below(300)))); break;
        case 7:  sndtrig_PlaySet(&bank.sets[static_cast<size_t>(below(2))], {pitch}); break;
        case 8:  if (!below(8)) (below(2) ? sndtrig_FlushBank : sndtrig_FreeIdleEntrySamples)(&bank); break;
        case 9:  if (!below(20)) Music_Play("tone.sbf", "tone.bin", "music"); break;
        case 10: aud_SetReverbPreset(mix_GetVoiceLevel() + mix_GetLanePeak(below(12))); break;
        case 11: mix_LoadReverb("\r1 2\r3\r4 5\r6\r7 8\r"); break;
        case 12: mix_SetListener(below(2) ? &bank : nullptr); break;
        case 13: if (!below(20) && music_OpenSecond("tone.sbf", 255)) music_JumpToEntry(1); break;
        case 14: music_PumpSecond(); break;
        default: Music_Pump();
        }
        // clang-format on
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    Music_Stop();
    sndtrig_CloseBank(&bank);
    aud_Shutdown();
    sys_SetRunInBackground(false);
    file_SetPreferDisk(false);
}
