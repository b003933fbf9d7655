// The synthesiser, for samples and for the music's instruments. Each line of a block adds a voice, or works on all that
// is there so far. Times are seconds. Its chance has fixed seeds: every build makes the same bytes.
//
//     noise LEVEL ...                        white noise
//     sine LEVEL HZ [to HZ] ...              also saw, square, triangle; "to" glides there
//     pluck LEVEL HZ ...                     a plucked string
//         at 0.2                             when it begins
//         attack 0.01  hold 0.3  decay 0.5   it rises, stays, and dies away by 60 dB; without them it lasts to the end
//         lowpass HZ [to HZ]  highpass HZ    filters, one after another
//         band HZ [to HZ] Q                  one that rings, the longer the higher its Q
//         tremolo HZ DEPTH [POWER]           its level swings; a high power makes beats of it
//         vibrato HZ DEPTH                   its pitch swings, by a share
//     say PITCH SPEED "words"                speech, by flite, in words a minute; 50 is the voice's own pitch, and 100
//                                            steps are an octave
//     lowpass HZ    highpass HZ    drive AMOUNT    echo DELAY FEEDBACK    room SECONDS LEVEL
//
// Three voices were recorded from people: rms and awb are men, slt is a woman. "rms+6" has a throat that is smaller by
// 6 %, which raises his pitch and his vowels, "rms-6" a larger one. The melody of rms is fixed: he ignores PITCH.
#pragma once
#include "files/samplefile.h"
#include "script.h"

struct Wave {
    float rate;
    std::vector<float> values;
    uint32_t seed = 1;
    size_t turn = 0;   // of a loop: its frames, after which noise comes again as it was

    Wave(float hertz, float seconds) : rate(hertz), values(static_cast<size_t>(hertz * seconds)) {}
};

struct Speech {
    std::filesystem::path cache;   // a folder where it is kept from one build to the next
    std::string voice;             // empty: rms
};
// Adds the words to the wave, which grows to hold them. The line is the one to blame when that fails. Without a wave
// they are only begun, in a program that runs meanwhile: begin all that will be said, then say it.
void synth_Say(const Speech& speech, int pitch, int wordsAMinute, const std::string& words, const Words& line,
               Wave* wave);
void synth_Line(const std::string& what, Words& line, Wave* wave, const Speech& speech);

void synth_FadeOut(Wave* wave, float seconds);
Pcm synth_ToPcm(const Wave& wave, float gain);
float synth_Peak(const Wave& wave);
