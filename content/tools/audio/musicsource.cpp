// The sequencer. NAME.music becomes the bank "NAME.SBF", which lies beside the archive because it is streamed from
// disk, and NAME.cues (files/assembler.h) its script "NAME.BIN".
//
//     beat 0.738                          seconds
//     instruments orchestra               those of the file "orchestra.instruments", which lies beside it
//     instrument bass 0.3                 how long a note rings on after its steps
//         saw 1 note hold length ...      lines of the synthesiser (synth.h), with the note's hertz and seconds
//     end
//     segment calm1 4                     its name and its beats
//         play bass 0.5 -0.3 1  D2 - . A1+D2     a level, -1 left to 1 right, the beats of a step, and the steps:
//                                                a note or a chord, "-" holds it, "." rests. They repeat to the end
//             | F2 - C2 - | A1 - - -      more steps of the same; "|" is for the eye
//         room 1.5 0.3                    any other line is the synthesiser's, for both sides
//     end
//     piece dawn 32 4                     32 beats in one, but in segments of 4: dawn1 to dawn8. Without the 4: in one
//
// The script chooses only between segments: keep them short. Any segment can follow any other, so nothing rings across:
// each fades out at its very end. A piece's segments follow one another without a seam. What still rings at its end is
// heard at its beginning, as if it had gone before: pieces that follow one another end with the same notes.
#include "audio/music/blocks.h"
#include "files/assembler.h"
#include "files/musicwriter.h"
#include "synth.h"
#include <cmath>
#include <list>
#include <sstream>
#include <utility>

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
    explicit Sequencer(const MakeSource& source) { Read(source); }

    std::vector<PlannedSegment> segments;

private:
    struct Instrument {
        Script* script;
        size_t block;
        float tail;
    };
    struct Stereo {
        Wave left, right;
        bool rings_round;   // from its end into its beginning
    };
    struct Step {
        bool holds;
        std::vector<float> hertz;   // none: a rest
    };
    struct Part {
        std::string instrument;
        float level, pan, step;
        std::vector<Step> steps;
    };

    void Read(const MakeSource& source) {
        Script& script = scripts_.emplace_back(sources_.emplace_back(source),
                                               std::set<std::string>{"instrument", "segment", "piece"});
        script.Run([&](const std::string& what, Words& line) {
            if (what == "beat") {
                beat_ = line.Number();
            } else if (what == "instruments") {
                std::string name = line.Name() + ".instruments";
                Read({std::filesystem::path(source.path).replace_filename(name).string(),
                      std::filesystem::path(source.file).replace_filename(name)});
            } else if (what == "instrument") {
                std::string name = line.Name();
                instruments_[name] = {&script, line.Line(), line.Number()};
            } else if (what == "segment") {
                Segment(script, line);
            } else if (what == "piece") {
                Piece(script, line);
            } else {
                line.Fail("music has no \"%s\"", what.c_str());
            }
        });
    }

    void Segment(Script& script, Words& line) {
        std::string name = line.Name();
        Stereo mix = Mix(script, name, line, line.Number(), /*ringsRound=*/false);
        for (Wave* side : {&mix.left, &mix.right}) synth_FadeOut(side, SEGMENT_FADE);
        segments.push_back({name, synth_ToPcm(mix.left, 1), synth_ToPcm(mix.right, 1)});
    }

    void Piece(Script& script, Words& line) {
        std::string name = line.Name();
        float beats = line.Number(), each = line.Number(beats);
        if (each < 0.1f || each > beats) line.Fail("a piece of %g beats has no segments of %g", beats, each);
        Stereo mix = Mix(script, name, line, beats, /*ringsRound=*/true);
        Pcm left = synth_ToPcm(mix.left, 1), right = synth_ToPcm(mix.right, 1);
        auto count = static_cast<size_t>(std::lround(beats / each));
        for (size_t i = 0; i < count; ++i) {
            auto part = [from = left.size() * i / count, to = left.size() * (i + 1) / count](const Pcm& all) {
                return Pcm(all.begin() + static_cast<ptrdiff_t>(from), all.begin() + static_cast<ptrdiff_t>(to));
            };
            segments.push_back({count == 1 ? name : name + std::to_string(i + 1), part(left), part(right)});
        }
    }

    Stereo Mix(Script& script, const std::string& name, const Words& line, float beats, bool ringsRound) {
        float seconds = beats * beat_;
        if (seconds < 0.01f || seconds > 60) line.Fail("a segment lasts up to a minute");
        Stereo mix{{MUSIC_RATE, seconds}, {MUSIC_RATE, seconds}, ringsRound};
        Part part;
        script.RunBlock(line.Line(), [&](const std::string& what, Words& inside) {
            if (what == "|" && part.instrument.empty()) inside.Fail("no part stands before this");
            if (what == "|") return ReadSteps(inside, &part);
            Play(std::exchange(part, {}), &mix);
            if (what == "play") {
                part = ReadPart(inside);
                return ReadSteps(inside, &part);
            }
            Words again = inside;
            Work(what, again, ringsRound, &mix.left);
            Work(what, inside, ringsRound, &mix.right);
        });
        Play(part, &mix);
        for (const Wave* side : {&mix.left, &mix.right})
            if (synth_Peak(*side) > 1) line.Fail("\"%s\" is too loud: %.2f", name.c_str(), synth_Peak(*side));
        return mix;
    }

    static void Work(const std::string& what, Words& line, bool ringsRound, Wave* side) {
        size_t frames = side->values.size();
        if (ringsRound) {
            side->values.resize(2 * frames);
            std::copy_n(side->values.begin(), frames, side->values.begin() + static_cast<ptrdiff_t>(frames));
        }
        synth_Line(what, line, side, {});
        side->values.erase(side->values.begin(), side->values.end() - static_cast<ptrdiff_t>(frames));
    }

    Part ReadPart(Words& line) const {
        std::string name = line.Name();
        if (!instruments_.count(name)) line.Fail("no instrument \"%s\" stands before this", name.c_str());
        float level = line.Number(), pan = std::clamp(line.Number(), -1.0f, 1.0f), step = line.Number() * beat_;
        if (step < 0.01f) line.Fail("the steps are too short");
        return {name, level, pan, step, {}};
    }

    static void ReadSteps(Words& line, Part* part) {
        while (line.More()) {
            std::string chord = line.Name();
            if (chord == "|") continue;
            part->steps.push_back({chord == "-", {}});
            std::istringstream notes(chord == "-" || chord == "." ? "" : chord);
            for (std::string note; std::getline(notes, note, '+');)
                part->steps.back().hertz.push_back(Hertz(note, line));
        }
    }

    void Play(const Part& part, Stereo* mix) {
        if (part.steps.empty()) return;
        auto stepAt = [&part](size_t i) -> const Step& { return part.steps[i % part.steps.size()]; };
        auto count =
            static_cast<size_t>(std::lround(static_cast<float>(mix->left.values.size()) / MUSIC_RATE / part.step));
        for (size_t i = 0; i < count; ++i) {
            size_t held = 1, at = static_cast<size_t>(static_cast<float>(i) * part.step * MUSIC_RATE);
            while (i + held < count && stepAt(i + held).holds) ++held;
            for (float hertz : stepAt(i).hertz) {
                const Wave& wave = Note(part.instrument, hertz, static_cast<float>(held) * part.step);
                Add(wave, at, part.level * std::sqrt((1 - part.pan) / 2), mix->rings_round, &mix->left);
                Add(wave, at, part.level * std::sqrt((1 + part.pan) / 2), mix->rings_round, &mix->right);
            }
        }
    }

    static void Add(const Wave& note, size_t at, float level, bool ringsRound, Wave* side) {
        for (float value : note.values) {
            if (at == side->values.size()) {
                if (!ringsRound) return;
                at = 0;
            }
            side->values[at++] += value * level;
        }
    }

    // Music repeats its notes, so each is made once. Its peak is 1.
    const Wave& Note(const std::string& name, float hertz, float seconds) {
        const Instrument& instrument = instruments_[name];
        auto [place, isNew] = notes_.try_emplace({name, hertz, seconds}, MUSIC_RATE, seconds + instrument.tail);
        Wave& wave = place->second;
        if (!isNew) return wave;
        instrument.script->Set("note", hertz);
        instrument.script->Set("length", seconds);
        instrument.script->RunBlock(
            instrument.block, [&wave](const std::string& what, Words& line) { synth_Line(what, line, &wave, {}); });
        synth_FadeOut(&wave, SEGMENT_FADE);
        float gain = 1 / synth_Peak(wave);
        for (float& value : wave.values) value *= gain;
        return wave;
    }

    std::list<MakeSource> sources_;   // the music's and its instruments'
    std::list<Script> scripts_;
    float beat_ = 0.5f;
    std::map<std::string, Instrument> instruments_;
    std::map<std::tuple<std::string, float, float>, Wave> notes_;
};

}   // namespace

void make_Music(const MakeSource& source, MakeContent* content) {
    Sequencer music(source);
    content->beside[source.Stem() + ".SBF"] = make_MusicBank(music.segments, MUSIC_ADPCM);

    MakeSource cues{std::filesystem::path(source.path).replace_extension(".cues").string(),
                    std::filesystem::path(source.file).replace_extension(".cues")};
    std::vector<std::string> names;
    for (const PlannedSegment& segment : music.segments) names.push_back(segment.name);
    Bytes text = make_Read(cues);
    std::string listing = source.Stem() + ".cues";   // the script's debugger shows it
    content->Add(cues, listing, text);
    try {
        content->Add(cues, source.Stem() + ".BIN",
                     make_MusicScript(std::string(text.begin(), text.end()), names, listing));
    } catch (const AssemblyFault& fault) {
        make_Fail(cues, fault.line, "%s", fault.what.c_str());
    }
}
