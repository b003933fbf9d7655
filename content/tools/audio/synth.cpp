#include "synth.h"
#include "core/bytes/crc.h"
#include "core/text/format.h"
#include <cmath>
#include <fstream>
#include <map>
#include <numbers>
#include <spawn.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr float PI = std::numbers::pi_v<float>;
constexpr size_t CONTROL_FRAMES = 32;   // glides, swings and envelopes move once in so many frames

struct Glide {
    float from = 0, to = 0;
    float At(float share) const { return from == to ? from : from * std::pow(to / from, share); }
};

Glide ReadGlide(Words& line) {
    float from = line.Number(), to = line.Take("to") ? line.Number() : from;
    if (from <= 0 || to <= 0) line.Fail("a frequency must be above 0");
    return {from, to};
}

// A state-variable filter of two poles, which stays stable while its frequency moves.
struct Filter {
    enum Kind { LOW, HIGH, BAND } kind;
    Glide hertz;
    float damping = 1.414f;   // 1 / Q
    float g = 0, scale = 0, bandState = 0, lowState = 0;

    void Run(std::span<float> values, float share, float rate) {
        if (g == 0 || hertz.from != hertz.to) {
            g = std::tan(PI * std::min(hertz.At(share) / rate, 0.48f));
            scale = 1 / (1 + g * (g + damping));
        }
        float a = bandState, b = lowState;
        for (float& value : values) {
            float band = scale * (a + g * (value - b)), low = b + g * band;
            a = 2 * band - a;
            b = 2 * low - b;
            value = kind == LOW ? low : kind == BAND ? band * std::sqrt(damping) : value - damping * band - low;
        }
        bandState = a;
        lowState = b;
    }
};

enum Shape { NOISE, SINE, SAW, SQUARE, TRIANGLE, PLUCK, SHAPES };
constexpr const char* SHAPE_NAMES[SHAPES] = {"noise", "sine", "saw", "square", "triangle", "pluck"};

struct Voice {
    Shape shape;
    float level;
    Glide hertz{1, 1};
    float at = 0, attack = 0.001f, hold = 0, decay = 0;
    float tremoloHertz = 0, tremoloDepth = 0, tremoloPower = 1, vibratoHertz = 0, vibratoDepth = 0;
    std::vector<Filter> filters;

    float Loudness(float time) const {
        float dying = time - attack - hold;
        float envelope = time < attack ? time / attack : decay > 0 && dying > 0 ? std::exp(-6.9f * dying / decay) : 1;
        if (tremoloDepth == 0) return level * envelope;
        float swing = std::pow(0.5f + 0.5f * std::cos(2 * PI * tremoloHertz * time), tremoloPower);
        return level * envelope * (1 - tremoloDepth + tremoloDepth * swing);
    }
};

bool ReadOption(Words& line, Voice* v) {
    const std::pair<const char*, float*> times[] = {
        {"at", &v->at}, {"attack", &v->attack}, {"hold", &v->hold}, {"decay", &v->decay}};
    for (auto [name, time] : times) {
        if (!line.Take(name)) continue;
        *time = std::max(line.Number(), 0.0f);
        return true;
    }
    if (line.Take("lowpass")) {
        v->filters.push_back({Filter::LOW, ReadGlide(line)});
    } else if (line.Take("highpass")) {
        v->filters.push_back({Filter::HIGH, ReadGlide(line)});
    } else if (line.Take("band")) {
        v->filters.push_back({Filter::BAND, ReadGlide(line), 1 / std::max(line.Number(), 0.1f)});
    } else if (line.Take("tremolo")) {
        v->tremoloHertz = line.Number();
        v->tremoloDepth = line.Number();
        v->tremoloPower = line.Number(1);
    } else if (line.Take("vibrato")) {
        v->vibratoHertz = line.Number();
        v->vibratoDepth = line.Number();
    } else {
        return false;
    }
    return true;
}

float Noise(uint32_t* seed) {
    *seed = *seed * 1664525 + 1013904223;
    return static_cast<float>(static_cast<int32_t>(*seed)) / 2147483648.0f;
}

// Its jump is rounded off over a frame on either side; a sharp one would fold back as tones that do not belong.
float Saw(float phase, float step) {
    float value = 2 * phase - 1;
    if (phase < step) return value + (1 - phase / step) * (1 - phase / step);
    float left = (1 - phase) / step;
    return left < 1 ? value - (1 - left) * (1 - left) : value;
}

class Oscillator {
public:
    Oscillator(const Voice& voice, Wave* wave)
        : shape_(voice.shape), seed_(&wave->seed), first_(wave->seed), turn_(voice.at == 0 ? wave->turn : 0) {
        if (shape_ != PLUCK) return;
        string_.resize(std::max<size_t>(2, static_cast<size_t>(wave->rate / voice.hertz.from + 1)));
        for (float& value : string_) value = Noise(seed_);
    }

    ~Oscillator() {
        if (turned_) *seed_ = first_;   // the next voice has a noise of its own
    }

    float Next(float step) {
        if (shape_ == NOISE) return NextNoise();
        if (shape_ == PLUCK) return Pluck();
        float phase = phase_;
        phase_ += step;
        if (phase_ >= 1) phase_ -= std::floor(phase_);
        if (shape_ == SINE) return std::sin(2 * PI * phase);
        if (shape_ == TRIANGLE) return 4 * std::abs(phase - 0.5f) - 1;
        return shape_ == SAW ? Saw(phase, step)
                             : Saw(phase, step) - Saw(phase < 0.5f ? phase + 0.5f : phase - 0.5f, step);
    }

private:
    float NextNoise() {
        float value = Noise(seed_);
        if (turn_ && --turn_ == 0) {
            std::swap(*seed_, first_);
            turned_ = true;
        }
        return value;
    }

    // Noise that goes round and round, and is a little smoother each time.
    float Pluck() {
        size_t next = (place_ + 1) % string_.size();
        float value = string_[place_] = (string_[place_] + string_[next]) / 2;
        place_ = next;
        return value;
    }

    Shape shape_;
    uint32_t *seed_, first_;
    size_t turn_;   // frames until the noise begins anew
    bool turned_ = false;
    float phase_ = 0;
    std::vector<float> string_;
    size_t place_ = 0;
};

void AddFrom(size_t start, Voice voice, Wave* wave) {
    size_t frames = wave->values.size() - start;
    if (voice.decay > 0)
        frames = std::min(frames, static_cast<size_t>((voice.attack + voice.hold + voice.decay) * wave->rate));
    Oscillator oscillator(voice, wave);
    float loudness = 0, buffer[CONTROL_FRAMES];
    for (size_t done = 0; done < frames; done += CONTROL_FRAMES) {
        std::span<float> values(buffer, std::min(CONTROL_FRAMES, frames - done));
        float time = static_cast<float>(done + CONTROL_FRAMES) / wave->rate,
              share = static_cast<float>(done) / static_cast<float>(frames);
        float swing = voice.vibratoDepth == 0 ? 0 : voice.vibratoDepth * std::sin(2 * PI * voice.vibratoHertz * time);
        float step = voice.hertz.At(share) * (1 + swing) / wave->rate;
        for (float& value : values) value = oscillator.Next(step);
        for (Filter& filter : voice.filters) filter.Run(values, share, wave->rate);

        float rise = (voice.Loudness(time) - loudness) / CONTROL_FRAMES;
        float* out = &wave->values[start + done];
        for (float value : values) *out++ += value * (loudness += rise);
    }
}

// What begins soon after a loop's start is there again after its end, which fades into the start.
void AddVoice(const Voice& voice, Wave* wave) {
    uint32_t seed = wave->seed;
    size_t start = std::min(static_cast<size_t>(voice.at * wave->rate), wave->values.size()),
           again = start + wave->turn;
    AddFrom(start, voice, wave);
    if (wave->turn == 0 || voice.at == 0 || again >= wave->values.size()) return;
    wave->seed = seed;
    AddFrom(again, voice, wave);
}

void Echo(std::vector<float>* values, size_t delay, float feedback) {
    for (size_t i = delay; delay && i < values->size(); ++i) (*values)[i] += (*values)[i - delay] * feedback;
}

// Echoes that share no beat, and duller than the sound itself.
void Room(Wave* wave, float seconds, float level) {
    std::vector<float> dull = wave->values;
    Filter{Filter::LOW, {3000, 3000}}.Run(dull, 0, wave->rate);
    for (float gap : {0.0297f, 0.0371f, 0.0533f, 0.0719f}) {
        auto delay = static_cast<size_t>(gap * wave->rate);
        std::vector<float> echoes = dull;
        Echo(&echoes, delay, -std::exp(-6.9f * gap / seconds));
        for (size_t i = delay; i < echoes.size(); ++i) wave->values[i] += echoes[i - delay] * level / 2;
    }
}

// --- Speech

constexpr float RECORDED_RATE = 16000;

// What flite is asked for. Of its voices, these three were recorded from people.
struct Spoken {
    std::vector<std::string> command;   // all but the file to write, which comes last
    std::filesystem::path file;
    float throat = 1;
};

Spoken Ask(const Speech& speech, int pitch, int wordsAMinute, const std::string& words, const Words& line) {
    constexpr float USUAL_SPEED = 180;
    std::string voice = speech.voice.empty() ? "rms" : speech.voice, name = voice.substr(0, 3), all;
    bool known = name == "rms" || name == "awb" || name == "slt";
    if (!known || speech.cache.empty()) line.Fail("nobody here speaks as \"%s\"", voice.c_str());

    Spoken spoken;
    spoken.throat = 1 + std::strtof(voice.c_str() + name.size(), nullptr) / 100;
    float stretch = USUAL_SPEED / static_cast<float>(std::max(wordsAMinute, 1)) * spoken.throat,
          shift = std::exp2(static_cast<float>(pitch - 50) / 100);
    spoken.command = {"flite",
                      "-voice",
                      name,
                      "--setf",
                      text_Format("duration_stretch=%.3f", stretch),
                      "--setf",
                      text_Format("f0_shift=%.3f", shift),
                      "-t",
                      words,
                      "-o"};
    for (const std::string& argument : spoken.command) all += argument + '\n';
    spoken.file = speech.cache / text_Format("%08x.wav", crc_Compute(all.data(), all.size()));
    return spoken;
}

// What is being spoken for the first time: each in a program of its own, as many as there are processors.
std::map<std::filesystem::path, pid_t> speaking;

std::filesystem::path Unfinished(const std::filesystem::path& file) { return file.string() + ".new"; }

void Start(const Spoken& spoken) {
    std::vector<std::string> command = spoken.command;
    command.push_back(Unfinished(spoken.file));
    std::filesystem::create_directories(spoken.file.parent_path());
    std::vector<char*> list;
    for (std::string& argument : command) list.push_back(argument.data());
    list.push_back(nullptr);
    pid_t& child = speaking[spoken.file];
    if (posix_spawnp(&child, list[0], nullptr, nullptr, list.data(), environ) != 0) child = 0;
}

// False: flite is missing, or has failed.
bool Finish(const std::filesystem::path& file) {
    int status = 0;
    auto begun = speaking.extract(file);   // the name may be its own
    pid_t child = begun.mapped();
    if (!child || waitpid(child, &status, 0) != child || status != 0) return false;
    std::filesystem::rename(Unfinished(begun.key()), begun.key());
    return true;
}

// Without the silence before and after the words, so that an answer comes at once.
std::vector<float> ReadSpeech(const std::filesystem::path& file) {
    constexpr size_t WAVE_HEADER_BYTES = 44;
    constexpr int SILENT = 100;
    constexpr ptrdiff_t MARGIN = 400;   // frames
    Bytes spoken = make_Read({file.string(), file});
    ByteReader reader(spoken);
    reader.Skip(WAVE_HEADER_BYTES);
    std::vector<int> values;
    while (reader.Fits(2)) values.push_back(reader.I16());
    auto isLoud = [](int value) { return std::abs(value) > SILENT; };
    auto first = std::ranges::find_if(values, isLoud);
    auto last = std::find_if(values.rbegin(), values.rend(), isLoud).base();
    first -= std::min(first - values.begin(), MARGIN);
    last += std::min(values.end() - last, MARGIN);
    std::vector<float> speech;
    for (; first < last; ++first) speech.push_back(static_cast<float>(*first) / 32768);
    return speech;
}

// What is read in steps of so many frames, through four neighbours at a time.
std::vector<float> Resampled(std::span<const float> from, float step) {
    std::vector<float> to(static_cast<size_t>(static_cast<float>(from.size()) / step));
    for (size_t i = 0; i < to.size(); ++i) {
        double place = static_cast<double>(i) * step;
        auto at = static_cast<size_t>(place);
        if (at < 1 || at + 2 >= from.size()) continue;
        auto t = static_cast<float>(place - static_cast<double>(at));
        float a = from[at - 1], b = from[at], c = from[at + 1], d = from[at + 2];
        to[i] = b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
    }
    return to;
}

void Highpass(float hertz, Wave* wave) { Filter{Filter::HIGH, {hertz, hertz}}.Run(wave->values, 0, wave->rate); }

// What makes words understood, above all in a fight: three times as much of the range of consonants, and soft sounds
// that come up to the loud ones. The level is that of the loudest nearby, before and after, so that nothing bursts out
// before the gain has followed. The peak is then 1.
void MakeClear(Wave* words) {
    constexpr float RUMBLE = 120, CONSONANTS = 900;   // Hz
    constexpr float BEFORE = 0.005f, AFTER = 0.05f;   // seconds in which a loud sound's reach falls to a third
    constexpr float SHARE = 0.6f, PAUSE = 0.02f;      // of the way up; what is softer than a pause stays so
    Highpass(RUMBLE, words);
    Wave high = *words;
    Highpass(CONSONANTS, &high);
    std::vector<float>& values = words->values;
    for (size_t i = 0; i < values.size(); ++i) values[i] += 2 * high.values[i];

    std::vector<float> levels;
    float peak = synth_Peak(*words), level = 0;
    float fall = std::exp(-1 / (AFTER * words->rate)), rise = std::exp(-1 / (BEFORE * words->rate));
    for (float value : values) levels.push_back(level = std::max(std::abs(value) / peak, level * fall));
    for (size_t i = values.size(); i-- > 0;) {
        level = std::max(levels[i], level * rise);
        values[i] *= std::pow(std::max(level, PAUSE), -SHARE);
    }
    peak = synth_Peak(*words);
    for (float& value : values) value /= peak;
}

}   // namespace

void synth_Say(const Speech& speech, int pitch, int wordsAMinute, const std::string& words, const Words& line,
               Wave* wave) {
    Spoken spoken = Ask(speech, pitch, wordsAMinute, words, line);
    if (!speaking.count(spoken.file) && !std::filesystem::exists(spoken.file)) {
        if (speaking.size() >= std::max(std::thread::hardware_concurrency(), 1u)) Finish(speaking.begin()->first);
        Start(spoken);
    }
    if (!wave) return;
    if (speaking.count(spoken.file) && !Finish(spoken.file))
        line.Fail("flite cannot say this, or is missing: scripts/install.sh installs it");
    std::vector<float> recorded = ReadSpeech(spoken.file);
    constexpr float HISS = 5800;   // Hz: above it the voices ring, whatever they say
    for (float damping : {1.848f, 0.765f}) Filter{Filter::LOW, {HISS, HISS}, damping}.Run(recorded, 0, RECORDED_RATE);
    Wave said(wave->rate, 0);
    said.values = Resampled(recorded, RECORDED_RATE * spoken.throat / wave->rate);
    MakeClear(&said);
    wave->values.resize(std::max(wave->values.size(), said.values.size()));
    std::ranges::transform(said.values, wave->values, wave->values.begin(), std::plus{});
}

void synth_Line(const std::string& what, Words& line, Wave* wave, const Speech& speech) {
    auto shape = static_cast<Shape>(std::ranges::find(SHAPE_NAMES, what) - SHAPE_NAMES);
    if (shape != SHAPES) {
        Voice voice{shape, line.Number()};
        if (shape != NOISE) voice.hertz = ReadGlide(line);
        while (ReadOption(line, &voice)) continue;
        AddVoice(voice, wave);
    } else if (what == "lowpass" || what == "highpass") {
        Filter{what == "lowpass" ? Filter::LOW : Filter::HIGH, ReadGlide(line)}.Run(wave->values, 0, wave->rate);
    } else if (what == "drive") {
        float amount = line.Number() / synth_Peak(*wave);
        for (float& value : wave->values) value = value * amount / (1 + std::abs(value * amount));
    } else if (what == "echo") {
        auto delay = static_cast<size_t>(std::max(line.Number(), 0.0f) * wave->rate);
        Echo(&wave->values, delay, line.Number());
    } else if (what == "room") {
        float seconds = line.Number();
        Room(wave, seconds, line.Number());
    } else if (what == "say") {
        int pitch = static_cast<int>(line.Number()), speed = static_cast<int>(line.Number());
        synth_Say(speech, pitch, speed, line.Name(), line, wave);
    } else {
        line.Fail("the synthesiser has no \"%s\"", what.c_str());
    }
}

void synth_FadeOut(Wave* wave, float seconds) {
    size_t frames = std::min(static_cast<size_t>(seconds * wave->rate), wave->values.size());
    for (size_t i = 0; i < frames; ++i)
        wave->values.rbegin()[static_cast<ptrdiff_t>(i)] *= static_cast<float>(i) / static_cast<float>(frames);
}

Pcm synth_ToPcm(const Wave& wave, float gain) {
    Pcm pcm;
    pcm.reserve(wave.values.size());
    for (float value : wave.values) pcm.push_back(static_cast<int16_t>(std::clamp(value * gain, -1.0f, 1.0f) * 32767));
    return pcm;
}

float synth_Peak(const Wave& wave) {
    float peak = 1e-6f;
    for (float value : wave.values) peak = std::max(peak, std::abs(value));
    return peak;
}
