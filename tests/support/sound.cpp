/*
 * Takes sound from the mixer into memory and measures level, pitch and phase there. SoundRecorder
 * restarts the audio without a device; Play runs the game a tick at a time, and after each Frame
 * updates sounds and radio before Take pulls the samples that belong to it. The pieces are joined
 * into one Recording, whose measures read the interleaved samples.
 */
#include "support/sound.h"
#include "audio/banks/bank.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/mixer/channels.h"
#include "audio/voices/radio.h"
#include "core/system.h"
#include "game/ticks.h"
#include "support/game.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cmath>
#include <numbers>

static double Decibels(double amplitude) { return 20 * std::log10(std::max(amplitude / 32768, 1e-6)); }

// Times past the end stop at the end, so a part wholly beyond it is empty.
Recording Recording::Part(double fromSeconds, double toSeconds) const {
    auto at = [this](double seconds) {
        return samples.begin() +
               static_cast<ptrdiff_t>(std::min(static_cast<size_t>(seconds * rate), Frames())) * outputs;
    };
    return {rate, outputs, {at(fromSeconds), at(toSeconds)}};
}

// Takes over the format of what is added, which lets an empty recording start a chain; all pieces
// should share one format.
void Recording::Append(const Recording& more) {
    rate = more.rate;
    outputs = more.outputs;
    samples.insert(samples.end(), more.samples.begin(), more.samples.end());
}

static double MeanProduct(const Recording& r, int a, int b) {
    double sum = 0;
    for (size_t i = 0; i < r.Frames(); ++i) sum += r.At(i, a) * r.At(i, b);
    return sum / static_cast<double>(r.Frames());
}

// A sine's mean square is half its amplitude squared; doubling it gives the amplitude back, so
// full scale reads 0 dB.
double Recording::Level(int output) const { return Decibels(std::sqrt(2 * MeanProduct(*this, output, output))); }

double Recording::Correlation(int a, int b) const {
    return MeanProduct(*this, a, b) / std::sqrt(MeanProduct(*this, a, a) * MeanProduct(*this, b, b));
}

double Recording::LevelAt(double hertz, int output) const {
    constexpr double TURN = 2 * std::numbers::pi;
    double x = 0, y = 0, frames = static_cast<double>(Frames());
    for (size_t i = 0; i < Frames(); ++i) {
        // The window averages 1, so it keeps the tone's level while softening the ends, which
        // would otherwise leak other tones into it.
        double frame = static_cast<double>(i),
               value = At(i, output) * (1 - std::cos(TURN * frame / frames));   // a window
        x += value * std::cos(TURN * hertz * frame / rate);
        y += value * std::sin(TURN * hertz * frame / rate);
    }
    return Decibels(2 * std::hypot(x, y) / frames);
}

// Counts upward crossings: at frames 100, 200 and 300 there are 2 periods in 200 frames, 441 Hz at
// a rate of 44100. Fewer than two crossings give 0.
double Recording::Hertz(int output) const {
    size_t first = 0, last = 0, periods = 0;
    for (size_t i = 1; i < Frames(); ++i) {
        if (At(i - 1, output) >= 0 || At(i, output) < 0) continue;
        periods += first != 0;
        (first ? last : first) = i;
    }
    return periods ? static_cast<double>(periods) * rate / static_cast<double>(last - first) : 0;
}

int Recording::Peak() const {
    int peak = 0;
    for (int sample : samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

SoundRecorder::SoundRecorder(AudioSettings settings) : rate_(settings.rate) {
    sys_SetRunInBackground(true);
    aud_RestartWithoutDevice(settings);
}

SoundRecorder::~SoundRecorder() {
    aud_Shutdown();
    sys_SetRunInBackground(false);
}

Recording SoundRecorder::Take(double seconds) {
    // Carries the fraction on, so that long recordings keep time: 16 ms at 44100 is 705.6 frames,
    // taken as 705, then 706.
    owed_ += seconds * rate_;
    int frames = static_cast<int>(owed_);
    owed_ -= frames;
    Recording taken{rate_, aud_GetDeviceOutputs()};
    taken.samples.resize(static_cast<size_t>(frames * taken.outputs));
    aud_FillBuffer(taken.samples.data(), frames);
    return taken;
}

Recording SoundRecorder::Frame() {
    snd_UpdateFrame();
    radio_Update();
    return Take(1 / TICKS_PER_REAL_SECOND);
}

Recording SoundRecorder::Play(PlayedGame& game, int ticks, std::initializer_list<int> commands) {
    if (!cam_View.target) cam_SetTarget(game.player, CAMERA_EYES);   // as the first frame that is drawn would
    Recording all;
    for (int i = 0; i < ticks; ++i) {
        game.Play(1, commands);
        all.Append(Frame());
    }
    return all;
}

// An unknown name counts as silent.
bool test_IsSounding(std::string_view name) {
    const SndTrigSet* set = snd_FindSound(name);
    if (!set) return false;
    for (const SndTrigLayer& layer : set->layers)
        for (const SndTrigMember& member : layer.members)
            if (member.entry && member.entry->sample && aud_CountSampleUses(member.entry->sample)) return true;
    return false;
}
