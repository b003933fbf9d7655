// Sound banks. The folder sounds/NAME/ becomes "NAME.sbk" and its sample files; each of its files holds samples and the
// sets that play them. The files are read in the order of their names. A new sound takes a few lines:
//
//     sample thud 0.3                            a name of up to 14 characters, and its seconds at most: it ends
//                                                where nobody hears it any more
//         noise 1 decay 0.2 lowpass 600          lines of the synthesiser: see synth.h
//     end
//     set BODY_FALL thud far 60                  what definitions and the program ask for by name
//
//     sample ... [peak 0.7] [rate 22050] [pcm8 | adpcm | aud1] [loop] [variants 3]
//         Variants differ in their noise, and in whatever reckons with `variant`, which counts from 0.
//     set NAME [vary 0.05] LAYER                 its pitch varies by so much either way
//     layer LAYER                                one more for the last set; all of its layers sound together
//         LAYER: SAMPLE [far METRES] [near METRES] [volume 255] [pitch 1] [centred] [inside | outside] [keep]
//         At half of `far` a sound is about 26 dB down, so give four times as far as it should carry. Without `far` it
//         is as loud everywhere, whatever its volume, and cannot be a loop. Variants are shuffled.
//     speaker BM1 rms+6 110                      a voice set: its name, its voice (synth.h), the hertz of its throat
//     spoken ... end                             once for each speaker: "$" in a name is his, "say" has his voice, and
//                                                `throat` his hertz
//
// The menus' bank is the same format under the name "menu.lwf".
#include "audio/banks/bankfile.h"
#include "core/bytes/crc.h"
#include "files/bankwriter.h"
#include "synth.h"
#include <cmath>

namespace {

constexpr float LOOP_OVERLAP = 0.25f;   // seconds over which a loop's end fades into its start

struct Speaker {
    std::string name, voice;
    float throat;
};

struct SampleOptions {
    float peak = 0.7f, rate = 22050;
    SampleFormat format = SampleFormat::Pcm16;
    bool loop = false;
    int variants = 1;
};

SampleOptions ReadOptions(Words& line) {
    SampleOptions options;
    while (line.More()) {
        std::string word = line.Name();
        // clang-format off
        if (word == "peak")          options.peak = line.Number();
        else if (word == "rate")     options.rate = line.Number();
        else if (word == "variants") options.variants = static_cast<int>(line.Number());
        else if (word == "loop")     options.loop = true;
        else if (word == "pcm8")     options.format = SampleFormat::Pcm8;
        else if (word == "adpcm")    options.format = SampleFormat::Adpcm;
        else if (word == "aud1")     options.format = SampleFormat::Aud1;
        else line.Fail("a sample has no \"%s\"", word.c_str());
        // clang-format on
    }
    if (options.variants < 1 || options.variants > int{LAYER_MEMBERS_MOST}) line.Fail("a sample has 1 to 8 variants");
    if (options.rate < 4000 || options.rate > 44100) line.Fail("the rate is 4000 to 44100");
    return options;
}

// What it fades into is what came before the loop's first frame: the synthesiser repeats its noise, and tones have
// whole periods. Voices that begin later differ; noise then dips by 3 dB in the middle.
void CloseLoop(Wave* wave, size_t frames) {
    std::vector<float>& values = wave->values;
    size_t overlap = std::min(values.size() - frames, frames);
    for (size_t i = 0; i < overlap; ++i)
        values[i] = std::lerp(values[frames + i], values[i], static_cast<float>(i) / static_cast<float>(overlap));
    values.resize(frames);
}

// A sound keeps its channel as long as it lasts, so it ends where nobody hears it any more.
void CloseSound(Wave* wave) {
    constexpr float UNHEARD = 0.004f;   // of its peak: 48 dB below
    const float least = UNHEARD * synth_Peak(*wave);
    std::vector<float>& values = wave->values;
    while (values.size() > 1 && std::abs(values.back()) < least) values.pop_back();
    synth_FadeOut(wave, static_cast<float>(values.size()) / wave->rate / 10);
}

void StepOver(Words& line) {
    while (line.More()) line.Name();
}

uint32_t Whole(Words& line, float most) {
    float number = line.Number();
    if (number < 0 || number > most) line.Fail("%g is not between 0 and %g", number, most);
    return static_cast<uint32_t>(number);
}

class BankMaker {
public:
    explicit BankMaker(MakeContent* content) : content_(content) {}

    void Read(const MakeSource& source) {
        Script script(source, {"sample", "spoken"});
        size_t speakers = speakers_.size();
        for (bool begins : {true, false}) {
            begins_ = begins;
            speakers_.resize(speakers);
            script.Run([&](const std::string& what, Words& line) { Statement(&script, what, line); });
        }
    }

    PlannedBank bank;

private:
    void Statement(Script* script, const std::string& what, Words& line) {
        if (begins_ && (what == "set" || what == "layer")) return StepOver(line);
        if (what == "sample")
            begins_ ? BeginSpeech(script, line) : Sample(script, line);
        else if (what == "set")
            Set(line);
        else if (what == "layer")
            Layer(line);
        else if (what == "speaker")
            speakers_.push_back({line.Name(), line.Name(), line.Number()});
        else if (what == "spoken")
            Spoken(script, line.Line());
        else
            line.Fail("a bank has no \"%s\"", what.c_str());
    }

    void Spoken(Script* script, size_t block) {
        for (const Speaker& speaker : speakers_) {
            speaker_ = speaker;
            script->Set("throat", speaker.throat);
            script->RunBlock(block, [&](const std::string& what, Words& line) { Statement(script, what, line); });
        }
        speaker_ = {};
    }

    std::string Name(Words& line) const {
        std::string name = line.Name();
        return name.starts_with('$') ? speaker_.name + name.substr(1) : name;
    }

    Speech OfSpeaker() const { return {content_->folder / "speech", speaker_.voice}; }

    void BeginSpeech(Script* script, Words& line) {
        StepOver(line);
        script->Set("variant", 0);
        script->RunBlock(line.Line(), [&](const std::string& what, Words& inside) {
            if (what == "say") return synth_Line(what, inside, /*wave=*/nullptr, OfSpeaker());
            StepOver(inside);
        });
    }

    void Sample(Script* script, Words& line) {
        std::string name = Name(line);
        float seconds = line.Number();
        if (seconds < 0.005f || seconds > 20) line.Fail("a sample lasts 0.005 to 20 seconds");
        if (name.size() > 14 || samples_.count(name))
            line.Fail("\"%s\" is longer than 14 characters, or stands twice", name.c_str());
        SampleOptions options = ReadOptions(line);
        for (int variant = 0; variant < options.variants; ++variant) {
            std::string entry = options.variants > 1 ? name + std::to_string(variant + 1) : name;
            Wave wave(options.rate, seconds + (options.loop ? LOOP_OVERLAP : 0));
            wave.seed = crc_Compute(entry.data(), entry.size());
            if (options.loop) wave.turn = static_cast<size_t>(seconds * options.rate);
            script->Set("variant", static_cast<float>(variant));
            script->RunBlock(line.Line(), [&](const std::string& what, Words& inside) {
                synth_Line(what, inside, &wave, OfSpeaker());
            });
            if (options.loop)
                CloseLoop(&wave, static_cast<size_t>(seconds * options.rate));
            else
                CloseSound(&wave);

            std::string file = entry + (options.format == SampleFormat::Aud1 ? ".aud" : ".wav");
            Pcm pcm = synth_ToPcm(wave, options.peak / synth_Peak(wave));
            content_->Add(script->source, file, make_SampleFile(pcm, static_cast<int>(options.rate), options.format));
            samples_[name].push_back(static_cast<uint32_t>(bank.entries.size()));
            bank.entries.push_back({entry, file});
        }
    }

    void Set(Words& line) {
        std::string name = Name(line);
        auto same = [&name](const PlannedSet& set) { return name_Same(set.name, name); };
        if (name.size() >= BANK_SET_NAME || std::ranges::any_of(bank.sets, same))
            line.Fail("\"%s\" is longer than 23 characters, or stands twice", name.c_str());
        auto vary = static_cast<uint32_t>(line.Take("vary") ? std::clamp(line.Number(), 0.0f, 0.9f) * 0x10000 : 0);
        bank.sets.push_back({.name = name, .pitch = 0x10000 - vary, .pitch_range = 2 * vary});
        Layer(line);
    }

    void Layer(Words& line) {
        if (bank.sets.empty() || bank.sets.back().layers.size() == SET_LAYERS_MOST)
            line.Fail("no set can take this layer");
        std::string sample = Name(line);
        if (!samples_.count(sample)) line.Fail("no sample \"%s\" stands before this", sample.c_str());
        PlannedLayer layer{samples_[sample]};
        if (layer.entries.size() > 1) layer.flags |= LAYER_SHUFFLED;
        while (line.More()) {
            std::string word = line.Name();
            // clang-format off
            if (word == "far")          layer.far_metres = Whole(line, 32767);
            else if (word == "near")    layer.near_metres = Whole(line, 32767);
            else if (word == "volume")  layer.volume = Whole(line, 255);
            else if (word == "pitch")   layer.pitch = static_cast<uint32_t>(std::clamp(line.Number(), 0.05f, 16.0f) * 0x10000);
            else if (word == "centred") layer.flags &= ~LAYER_DIRECTIONAL;
            else if (word == "inside")  layer.flags &= ~LAYER_OUTSIDE_VIEW;
            else if (word == "outside") layer.flags &= ~LAYER_FIRST_PERSON;
            else if (word == "keep")    layer.flags |= LAYER_KEEP;
            else line.Fail("a layer has no \"%s\"", word.c_str());
            // clang-format on
        }
        bank.sets.back().layers.push_back(layer);
    }

    MakeContent* content_;
    std::map<std::string, std::vector<uint32_t>> samples_;   // the entries of each one's variants
    std::vector<Speaker> speakers_;
    Speaker speaker_ = {};
    bool begins_ = false;   // the first of two runs: it only begins to speak all that will be said
};

}   // namespace

void make_SoundBank(const MakeSource& folder, MakeContent* content) {
    std::set<std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder.file))
        if (entry.path().extension() == ".sound") files.insert(entry.path().filename().string());
    BankMaker maker(content);
    for (const std::string& file : files) maker.Read(make_Below(folder, file));
    content->Add(folder, folder.Stem() + (folder.Stem() == "menu" ? ".lwf" : ".sbk"), make_BankFile(maker.bank));
}
