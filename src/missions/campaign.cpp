#include "missions/campaign.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "missions/missiontable.h"
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

static constexpr const char* WINS_FILE = "campaign.txt";
static constexpr size_t WINS_MOST = 1000;

struct CampaignWin {
    int profile;
    std::string mission;
    bool Is(int other, std::string_view file) const { return profile == other && name_Same(mission, file); }
};
static std::vector<CampaignWin> wins;

bool campaign_Has(const MissionEntry& mission) {
    return !mission.loose && !mission.title.empty() && mission.title[0] >= '0' && mission.title[0] <= '9';
}

bool campaign_IsWon(int profile, std::string_view missionFile) {
    return std::ranges::any_of(wins, [&](const CampaignWin& win) { return win.Is(profile, missionFile); });
}

static int TakeLine(const AsciiLine* line, int) {
    if (line && line->count == 2 && wins.size() < WINS_MOST)
        wins.push_back({std::atoi(line->token[0]), line->token[1]});
    return 0;
}

void campaign_Load() {
    wins.clear();
    if (file_Exists(WINS_FILE)) ascii_ParseDiskFile(WINS_FILE, TakeLine);
}

static void Save() {
    std::string text;
    for (const CampaignWin& win : wins) text += text_Format("%d \"%s\"\n", win.profile, win.mission.c_str());
    if (!file_Replace(WINS_FILE, text)) log_Problem("%s could not be written", WINS_FILE);
}

void campaign_KeepWin(int profile, std::string_view missionFile) {
    campaign_Load();
    if (campaign_IsWon(profile, missionFile)) return;
    wins.push_back({profile, std::string(missionFile)});
    Save();
}

void campaign_Forget(int profile) {
    campaign_Load();
    if (std::erase_if(wins, [profile](const CampaignWin& win) { return win.profile == profile; })) Save();
}
