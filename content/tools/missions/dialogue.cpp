// A mission's speech. NAME.talk says who speaks in which order, in the language of script.h; the words are the texts of
// NAME.txt's section "Mission Dialog", which are its subtitles, too:
//
//     dialogue 1                       what events and scripts ask for by this number
//         lark T1_LARK1                the text's label, which the sample has too
//         farrow T1_FARROW1 0.5        after a pause
//     end
//
// Who speaks how stands in world/cast.talk, for all missions; a mission can have speakers of its own, too:
//
//     speaker lark slt 50 165          a voice, its pitch and its words a minute ...
//         highpass 400                 ... and what the synthesiser makes of it (synth.h)
//     end
//
// It becomes NAME.dbf, whose layout src/missions/events/dialogue.cpp draws, the bank NAME.lwf and its samples.
#include "audio/files/bankwriter.h"
#include "audio/synth.h"
#include "core/text/format.h"
#include "core/text/textres.h"
#include <set>

namespace {

constexpr uint32_t DIALOGUE_TAG = 0x30474C44;
constexpr float RATE = 22050;
const std::set<std::string> BLOCKS = {"speaker", "dialogue"};

struct Speaker {
    std::string voice;
    int pitch, speed;
    Script* script;
    size_t block;   // its line there
};

struct Line {
    std::string label;
    float pause;
};

class Talk {
public:
    Talk(const MakeSource& source, MakeContent* content)
        : source_(source), content_(content), cast_(make_InWorld(source, "cast.talk"), BLOCKS),
          script_(source, BLOCKS) {}

    void Make(const TextResource* texts) {
        texts_ = texts;
        for (Script* script : {&cast_, &script_})
            script->Run([&](const std::string& what, Words& line) {
                if (what == "speaker")
                    AddSpeaker(script, line);
                else if (what == "dialogue")
                    AddDialogue(line);
                else
                    line.Fail("there is no \"%s\" here", what.c_str());
            });
        for (Said& said : said_) Speak(said, /*wave=*/nullptr);   // all at once, and each then waits for its own
        for (Said& said : said_) AddSample(said);
        content_->Add(source_, source_.Stem() + ".dbf", Pack());
        content_->Add(source_, source_.Stem() + ".lwf", make_BankFile(bank_));
    }

private:
    struct Said {
        Speaker speaker;
        std::string label;
        const char* words;
        Words line;   // the one to blame
    };

    void AddSpeaker(Script* script, Words& line) {
        std::string name = line.Name();
        Speaker speaker{line.Name(), 0, 0, script, line.Line()};
        speaker.pitch = static_cast<int>(line.Number());
        speaker.speed = static_cast<int>(line.Number());
        speakers_[name] = speaker;
    }

    void AddDialogue(Words& line) {
        std::vector<Line>& lines = dialogues_[static_cast<int>(line.Number())];
        if (!lines.empty()) line.Fail("this dialogue stands twice");
        script_.RunBlock(line.Line(), [&](const std::string& who, Words& inside) {
            if (!speakers_.count(who)) inside.Fail("nobody is called \"%s\"", who.c_str());
            std::string label = inside.Name();
            lines.push_back({label, inside.Number(0)});
            if (std::ranges::count(said_, label, &Said::label)) return;
            const char* words = txt_FindLabel(texts_, "Mission Dialog", label);
            if (!words) inside.Fail("\"Mission Dialog\" has no text %s", label.c_str());
            said_.push_back({speakers_[who], label, words, inside});
        });
    }

    void Speak(const Said& said, Wave* wave) {
        const Speaker& speaker = said.speaker;
        synth_Say({content_->folder / "speech", speaker.voice}, speaker.pitch, speaker.speed, said.words, said.line,
                  wave);
    }

    void AddSample(const Said& said) {
        Wave wave(RATE, 0);
        Speak(said, &wave);
        said.speaker.script->RunBlock(
            said.speaker.block, [&](const std::string& what, Words& inside) { synth_Line(what, inside, &wave, {}); });
        Pcm pcm = synth_ToPcm(wave, 0.95f / synth_Peak(wave));
        std::string file = said.label + ".wav";
        content_->Add(source_, file, make_SampleFile(pcm, static_cast<int>(RATE), SampleFormat::Adpcm));
        bank_.entries.push_back({said.label, file});
    }

    Bytes Pack() const {
        constexpr uint32_t HEADER_BYTES = 28;
        ByteWriter file;
        file.U32(DIALOGUE_TAG);
        file.Zeros(8);
        for (uint32_t value : {0u, HEADER_BYTES, static_cast<uint32_t>(dialogues_.size()), HEADER_BYTES})
            file.U32(value);
        for (const auto& [number, lines] : dialogues_) {
            file.Zeros(4);
            file.Text(text_Format("dlg%03i", number), 24);
            file.U32(static_cast<uint32_t>(lines.size()));
            file.Zeros(20);
            for (const Line& line : lines) {
                file.Zeros(4);
                file.Text(line.label, 24);
                file.Text(line.label, 24);
                file.U8(0);
                file.U8(static_cast<uint32_t>(line.pause * 10));
                file.Zeros(14);
            }
        }
        return file.Release();
    }

    const MakeSource& source_;
    MakeContent* content_;
    Script cast_, script_;
    const TextResource* texts_ = nullptr;
    std::map<std::string, Speaker> speakers_;
    std::map<int, std::vector<Line>> dialogues_;
    std::vector<Said> said_;
    PlannedBank bank_;
};

}   // namespace

void make_Dialogue(const MakeSource& source, MakeContent* content) {
    std::string folder = source.path.substr(0, source.path.rfind('/') + 1);
    make_WithArchive(*content, folder, [&] {
        TextResource* texts = txt_LoadResource(source.Stem() + ".bin");
        Talk(source, content).Make(texts);
        txt_FreeResource(texts);
    });
}
