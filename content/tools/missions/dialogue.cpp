// A mission's speech. NAME.talk says who speaks and in which order, in the language of script.h; the words are the
// texts of NAME.txt's section "Mission Dialog", which are its subtitles, too:
//
//     speaker lark en-gb+f3 45 165     a voice of espeak-ng, its pitch and its words a minute ...
//         highpass 400                 ... and what the synthesiser makes of it (synth.h)
//     end
//     dialogue 1                       what events and scripts ask for by this number
//         lark T1_LARK1                the text's label, which the sample has too
//         farrow T1_FARROW1 0.5        after a pause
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

struct Speaker {
    std::string voice;
    int pitch, speed;
    size_t block;   // its line in the script
};

struct Line {
    std::string label;
    float pause;
};

class Talk {
public:
    Talk(const MakeSource& source, MakeContent* content)
        : source_(source), content_(content), script_(source, {"speaker", "dialogue"}) {}

    void Make(const TextResource* texts) {
        texts_ = texts;
        script_.Run([&](const std::string& what, Words& line) {
            if (what == "speaker")
                AddSpeaker(line);
            else if (what == "dialogue")
                AddDialogue(line);
            else
                line.Fail("there is no \"%s\" here", what.c_str());
        });
        content_->Add(source_, source_.Stem() + ".dbf", Pack());
        content_->Add(source_, source_.Stem() + ".lwf", make_BankFile(bank_));
    }

private:
    void AddSpeaker(Words& line) {
        std::string name = line.Name();
        Speaker speaker{line.Name(), 0, 0, line.Line()};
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
            if (said_.insert(label).second) Say(speakers_[who], label, inside);
        });
    }

    void Say(const Speaker& speaker, const std::string& label, Words& line) {
        const char* words = txt_FindLabel(texts_, "Mission Dialog", label);
        if (!words) line.Fail("\"Mission Dialog\" has no text %s", label.c_str());
        Wave wave(RATE, 0);
        synth_Say({content_->folder / "speech", speaker.voice}, speaker.pitch, speaker.speed, words, line, &wave);
        script_.RunBlock(speaker.block,
                         [&](const std::string& what, Words& inside) { synth_Line(what, inside, &wave, {}); });
        Pcm pcm = synth_ToPcm(wave, 0.95f / synth_Peak(wave));
        content_->Add(source_, label + ".wav", make_SampleFile(pcm, static_cast<int>(RATE), SampleFormat::Adpcm));
        bank_.entries.push_back({label, label + ".wav"});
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
    Script script_;
    const TextResource* texts_ = nullptr;
    std::map<std::string, Speaker> speakers_;
    std::map<int, std::vector<Line>> dialogues_;
    std::set<std::string> said_;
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
