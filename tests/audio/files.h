// Small sound files for tests, written with the content's own writers into the current folder.
#pragma once
#include "audio/banks/sample.h"
#include "audio/files/assembler.h"
#include "audio/files/bankwriter.h"
#include "audio/files/musicwriter.h"
#include "core/files/files.h"
#include <cmath>
#include <memory>
#include <numbers>

// `from` is the number of its first frame: a tone can be made in pieces.
inline Pcm Tone(double hertz, size_t frames, int rate = 44100, double amplitude = 16384, size_t from = 0) {
    Pcm pcm(frames);
    for (int16_t& sample : pcm)
        sample = static_cast<int16_t>(amplitude *
                                      std::sin(2 * std::numbers::pi * hertz * static_cast<double>(from++) / rate));
    return pcm;
}

using OwnedSample = std::unique_ptr<AudioSample, decltype(&aud_FreeSample)>;
inline OwnedSample SampleOf(const Pcm& pcm, int rate = 44100, SampleFormat format = SampleFormat::Pcm16) {
    return {aud_ReadSample(make_SampleFile(pcm, rate, format)), aud_FreeSample};
}

// "tone.sbk": TONE is a second of 1 kHz at half of full scale, heard for 400 m; T0 to T11 are 500 Hz to 3250 Hz.
inline double ToneHertz(int number) { return 500 + 250 * number; }
inline void WriteToneBank() {
    PlannedBank bank;
    for (int i = -1; i < 12; ++i) {
        std::string name = i < 0 ? "TONE" : "T" + std::to_string(i);
        file_Replace(name + ".wav",
                     make_SampleFile(Tone(i < 0 ? 1000 : ToneHertz(i), 44100), 44100, SampleFormat::Pcm16));
        bank.sets.push_back({name, {{{static_cast<uint32_t>(bank.entries.size())}, 400}}});
        bank.entries.push_back({name, name + ".wav"});
    }
    file_Replace("tone.sbk", make_BankFile(bank));
}

// "tone.sbf": 450 Hz on the left and 1350 Hz on the right, through its segments "a" and "b" and round again. Neither
// segment is whole blocks, nor whole periods.
inline void WriteToneMusic(MusicFormat format) {
    constexpr size_t FIRST = 11000, BOTH = 22050;
    auto segment = [](const char* name, size_t from, size_t frames) {
        return PlannedSegment{name, Tone(450, frames, 22050, 12000, from), Tone(1350, frames, 22050, 12000, from)};
    };
    file_Replace("tone.sbf", make_MusicBank({segment("a", 0, FIRST), segment("b", FIRST, BOTH - FIRST)}, format));
}

inline constexpr const char* BOTH_SEGMENTS = "cue all again: play a play b jump again";
inline Bytes Assembled(std::string_view source) { return make_MusicScript(source, {"a", "b"}, "tone.cues"); }
