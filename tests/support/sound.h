// Listening to the game without a device: takes the mixer's frames tick by tick, and measures them.
#pragma once
#include "audio/output.h"
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <vector>

class PlayedGame;

struct Recording {
    int rate = 44100, outputs = 2;
    std::vector<int16_t> samples;   // interleaved

    size_t Frames() const { return samples.size() / static_cast<size_t>(outputs); }
    double At(size_t frame, int output) const {
        return samples[frame * static_cast<size_t>(outputs) + static_cast<size_t>(output)];
    }
    Recording Part(double fromSeconds, double toSeconds) const;
    void Append(const Recording& more);

    // In dB, where a sine of full scale has 0. Silence is -120.
    double Level(int output = 0) const;
    double LevelAt(double hertz, int output = 0) const;   // of that tone alone
    double Hertz(int output = 0) const;                   // of a single tone, by its crossings of zero
    double Correlation(int a, int b) const;               // 1 in phase, -1 against it
    int Peak() const;
};

// Sound output is on while it lives. Made before a PlayedGame without a window it also hears the music; made after
// one with a window it takes the device's place.
class SoundRecorder {
public:
    explicit SoundRecorder(AudioSettings settings = {});
    ~SoundRecorder();

    Recording Take(double seconds);   // as the device would get them
    // Ticks of the game, each followed by a frame's work for the sound, and their 16 ms.
    Recording Play(PlayedGame& game, int ticks, std::initializer_list<int> commands = {});
    Recording Frame();   // the same for one tick that the caller has run

private:
    int rate_;
    double owed_ = 0;   // a part of a frame
};

bool test_IsSounding(std::string_view set);   // a channel plays one of its samples
