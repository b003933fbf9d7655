// How well speech is understood: lines of the campaign, played by the game's own dialogue manager through the whole
// mixer, and written down by a speech recogniser. It needs Debian's `pocketsphinx` and `pocketsphinx-en-us`, which the
// project does not install. A person who knows what the others talk about understands far more than it does, so the
// share tells whether a change made speech clearer, and no more.
#pragma once
#include "audio/mixer/channels.h"
#include "audio/stage.h"
#include "audio/voices/voices.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/text/gametext.h"
#include "missions/events/dialogue.h"
#include "support/soundmeter.h"
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>

struct SpokenLine {
    std::string words;   // its subtitle
    Recording heard;     // with all else that sounds meanwhile
};

// What the people of a mission say, one line after another.
inline std::vector<SpokenLine> PlaySpeech(Stage& stage, const std::string& mission) {
    static std::vector<SpokenLine> lines;   // the callback has no other way to it
    constexpr int TICKS_AFTER = 15;
    lines.clear();
    text_LoadMissionTable(mission + ".bms");
    dlgmgr_Load(mission + ".dbf");
    dlgmgr_SetTickRate(TICKS_PER_SECOND);
    dlgmgr_SetPlayCallback(snd_DialogueHook);
    dlgmgr_SetSubtitleCallback([](std::string_view words) { lines.push_back({std::string(words), {}}); });
    for (int number = 1; dlgmgr_QueueByName(text_Format("dlg%03i", number)); ++number)
        for (int silent = 0; dlgmgr_IsQueued(number);) {
            Recording tick = stage.recorder.Play(stage.game, 1);
            silent = aud_GetLiveRequest(CHANNEL_DIALOGUE).sample ? 0 : silent + 1;
            if (!lines.empty() && silent < TICKS_AFTER) lines.back().heard.Append(tick);
        }
    dlgmgr_Free();
    return std::move(lines);
}

inline std::vector<std::string> SplitWords(const std::string& text) {
    std::vector<std::string> words(1);
    for (char c : text)
        if (std::isalpha(static_cast<unsigned char>(c)) || c == '\'')
            words.back() += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
        else if (!words.back().empty())
            words.emplace_back();
    if (words.back().empty()) words.pop_back();
    return words;
}

// The longest row of words that both have in the same order.
inline int CountUnderstood(const std::vector<std::string>& said, const std::vector<std::string>& heard) {
    std::vector<int> best(heard.size() + 1);
    for (const std::string& word : said)
        for (size_t i = 0, before = 0; i < heard.size(); ++i) {
            int above = best[i + 1];
            best[i + 1] = heard[i] == word ? static_cast<int>(before) + 1 : std::max(above, best[i]);
            before = static_cast<size_t>(above);
        }
    return best.back();
}

inline const std::string RECOGNISER_MODEL = "/usr/share/pocketsphinx/model/en-us/";

// The words understood in NAME1.wav, NAME2.wav ... of the folder, added up; its notes stay there.
inline int CountUnderstood(const std::string& folder, const std::string& name, const std::vector<SpokenLine>& lines) {
    std::ofstream list(folder + "/" + name + ".list");
    for (size_t i = 1; i <= lines.size(); ++i) list << name << i << "\n";
    list.close();
    std::string command = "cd '" + folder + "' && for i in $(cat " + name +
                          ".list); do sox $i.wav -r 16000 -c 1 -t wav $i.16k || exit; done && " +
                          "pocketsphinx_batch -adcin yes -adchdr 44 -cepdir . -cepext .16k -ctl " + name +
                          ".list -hyp " + name + ".heard -hmm " + RECOGNISER_MODEL + "en-us -lm " + RECOGNISER_MODEL +
                          "en-us.lm.bin -dict " + RECOGNISER_MODEL + "cmudict-en-us.dict >" + name + ".log 2>&1";
    if (std::system(command.c_str()) != 0)
        log_Problem("%s/%s.log: the recogniser failed", folder.c_str(), name.c_str());
    int understood = 0;
    std::ifstream file(folder + "/" + name + ".heard");
    std::string heard;   // "the words (NAME1 -1234)"
    for (const SpokenLine& line : lines)
        if (std::getline(file, heard))
            understood += CountUnderstood(SplitWords(line.words), SplitWords(heard.substr(0, heard.rfind('('))));
    return understood;
}

// The meter's line of every fourth line of the campaign.
inline std::string MeasureSpeech(const std::string& folder, bool inFire, Bytes (*toWave)(const Recording&)) {
    constexpr size_t EVERY = 4;
    Recording heard;
    std::filesystem::create_directories(folder);
    std::vector<std::future<int>> understood;
    size_t number = 0, words = 0;
    for (std::string mission : {"tarn1", "tarn2", "tarn3", "tarn4", "tarn5", "tarn6"}) {
        Stage stage;
        if (inFire) stage.Firefight();
        std::string name = mission + (inFire ? "_fire" : "_calm");
        std::vector<SpokenLine> chosen;
        for (SpokenLine& line : PlaySpeech(stage, mission)) {
            if (number++ % EVERY) continue;
            words += SplitWords(line.words).size();
            heard.Append(line.heard);
            chosen.push_back(std::move(line));
            file_Replace(folder + "/" + name + std::to_string(chosen.size()) + ".wav", toWave(chosen.back().heard));
        }
        understood.push_back(std::async(std::launch::async, [folder, name, chosen = std::move(chosen)] {
            return CountUnderstood(folder, name, chosen);
        }));
    }
    int all = 0;
    for (std::future<int>& some : understood) all += some.get();
    return sound_MeterLine(inFire ? "speech_in_fire" : "speech", heard, all / static_cast<double>(words));
}

inline void PrintSpeech(const std::string& folder, Bytes (*toWave)(const Recording&)) {
    if (!std::filesystem::exists(RECOGNISER_MODEL) || std::system("command -v pocketsphinx_batch >/dev/null") != 0) {
        log_Info("speech: install pocketsphinx and pocketsphinx-en-us to see how much of it is understood");
        return;
    }
    for (bool inFire : {false, true}) {
        std::puts(MeasureSpeech(folder, inFire, toWave).c_str());
        std::fflush(stdout);
    }
}
