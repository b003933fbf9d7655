// The sequencer. NAME.music becomes the bank "NAME.SBF", which lies beside the archive because it is streamed from
// disk, and NAME.cues (files/assembler.h) its script "NAME.BIN".
//
//     format pcm8                         instead of ADPCM
//     beat 0.738                          seconds
//     instrument bass 0.3                 how long a note rings on after its steps
//         saw 1 note hold length ...      lines of the synthesiser (synth.h), with the note's hertz and seconds
//     end
//     segment calm1 4                     its name and its beats
//         play bass 0.5 -0.3 1  D2 - . A1+D2     a level, -1 left to 1 right, the beats of a step, and the steps:
//                                                a note or a chord, "-" holds it, "." rests. They repeat to the end
//         room 1.5 0.3                    any other line is the synthesiser's, for both sides
//     end
//
// Any segment can follow any other, so nothing rings across: each fades out at its very end. The script chooses only
// between segments: keep them short.
#include "audio/music/blocks.h"
#include "files/assembler.h"
#include "files/musicwriter.h"
#include "synth.h"
#include <cmath>
#include <sstream>

namespace {

constexpr float SEGMENT_FADE = 0.04f;   // seconds

// "A4" is 440; "F#3", "Bb2".
float Hertz(const std::string& note, const Words& line) {
    size_t semitone = std::string_view("C D EF G A B").find(note.empty() ? '?' : note[0]);
    int sign = note.size() == 3 ? (note[1] == '#') - (note[1] == 'b') : 0;
    if (semitone == std::string::npos || note.size() != (sign ? 3u : 2u) || !std::isdigit(note.back()))
        line.Fail("\"%s\" is no note", note.c_str());
    int aboveA4 = (note.back() - '4') * 12 + static_cast<int>(semitone) + sign - 9;
    return 440 * std::exp2(static_cast<float>(aboveA4) / 12);
}

class Sequencer {
public:
    explicit Sequencer(const MakeSource& source) : script_(source, {"instrument", "segment"}) {
        script_.Run([this](const std::string& what, Words& line) {
            if (what == "format" && line.Take("pcm8")) {
                format = MUSIC_PCM8;
            } else if (what == "beat") {
                beat_ = line.Number();
            } else if (what == "instrument") {
                std::string name = line.Name();
                instruments_[name] = {line.Line(), line.Number()};
            } else if (what == "segment") {
                Segment(line);
            } else {
                line.Fail("music has no \"%s\"", what.c_str());
            }
        });
    }

    MusicFormat format = MUSIC_ADPCM;
    std::vector<PlannedSegment> segments;

private:
    struct Instrument {
        size_t block;
        float tail;
    };
    struct Stereo {
        Wave left, right;
    };

    void Segment(Words& line) {
        std::string name = line.Name();
        float seconds = line.Number() * beat_;
        if (seconds < 0.01f || seconds > 60) line.Fail("a segment lasts up to a minute");
        Stereo mix{{MUSIC_RATE, seconds}, {MUSIC_RATE, seconds}};
        script_.RunBlock(line.Line(), [&](const std::string& what, Words& inside) {
            if (what == "play") return Play(inside, &mix);
            Words again = inside;
            synth_Line(what, again, &mix.left, {});
            synth_Line(what, inside, &mix.right, {});
        });
        for (Wave* side : {&mix.left, &mix.right}) {
            if (synth_Peak(*side) > 1) line.Fail("\"%s\" is too loud: %.2f", name.c_str(), synth_Peak(*side));
            synth_FadeOut(side, SEGMENT_FADE);
        }
        segments.push_back({name, synth_ToPcm(mix.left, 1), synth_ToPcm(mix.right, 1)});
    }

    void Play(Words& line, Stereo* mix) {
        std::string name = line.Name();
        if (!instruments_.count(name)) line.Fail("no instrument \"%s\" stands before this", name.c_str());
        float level = line.Number(), pan = std::clamp(line.Number(), -1.0f, 1.0f), step = line.Number() * beat_;
        std::vector<std::string> steps{line.Name()};
        while (line.More()) steps.push_back(line.Name());
        if (step < 0.01f) line.Fail("the steps are too short");

        auto count = static_cast<size_t>(std::lround(static_cast<float>(mix->left.values.size()) / MUSIC_RATE / step));
        for (size_t i = 0; i < count; ++i) {
            const std::string& chord = steps[i % steps.size()];
            if (chord == "-" || chord == ".") continue;
            size_t held = 1, at = static_cast<size_t>(static_cast<float>(i) * step * MUSIC_RATE);
            while (i + held < count && steps[(i + held) % steps.size()] == "-") ++held;
            std::istringstream notes(chord);
            for (std::string note; std::getline(notes, note, '+');) {
                const Wave& wave = Note(instruments_[name], Hertz(note, line), static_cast<float>(held) * step);
                Add(wave, at, level * std::sqrt((1 - pan) / 2), &mix->left);
                Add(wave, at, level * std::sqrt((1 + pan) / 2), &mix->right);
            }
        }
    }

    static void Add(const Wave& note, size_t at, float level, Wave* side) {
        for (size_t i = 0; i < note.values.size() && at + i < side->values.size(); ++i)
            side->values[at + i] += note.values[i] * level;
    }

    // Music repeats its notes, so each is made once. Its peak is 1.
    const Wave& Note(const Instrument& instrument, float hertz, float seconds) {
        auto [place, isNew] =
            notes_.try_emplace({instrument.block, hertz, seconds}, MUSIC_RATE, seconds + instrument.tail);
        Wave& wave = place->second;
        if (!isNew) return wave;
        script_.Set("note", hertz);
        script_.Set("length", seconds);
        script_.RunBlock(instrument.block,
                         [&wave](const std::string& what, Words& line) { synth_Line(what, line, &wave, {}); });
        synth_FadeOut(&wave, SEGMENT_FADE);
        float gain = 1 / synth_Peak(wave);
        for (float& value : wave.values) value *= gain;
        return wave;
    }

    Script script_;
    float beat_ = 0.5f;
    std::map<std::string, Instrument> instruments_;
    std::map<std::tuple<size_t, float, float>, Wave> notes_;
};

}   // namespace

void make_Music(const MakeSource& source, MakeContent* content) {
    Sequencer music(source);
    content->beside[source.Stem() + ".SBF"] = make_MusicBank(music.segments, music.format);

    MakeSource cues{std::filesystem::path(source.path).replace_extension(".cues").string(),
                    std::filesystem::path(source.file).replace_extension(".cues")};
    std::vector<std::string> names;
    for (const PlannedSegment& segment : music.segments) names.push_back(segment.name);
    Bytes text = make_Read(cues);
    try {
        content->Add(cues, source.Stem() + ".BIN",
                     make_MusicScript(std::string(text.begin(), text.end()), names, "../content/" + cues.path));
    } catch (const AssemblyFault& fault) {
        make_Fail(cues, fault.line, "%s", fault.what.c_str());
    }
}
