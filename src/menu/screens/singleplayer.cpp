// SINGLE_PLAYER: lists the missions for one player, shows the briefing of the highlighted one, and starts it.
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "menu/frontend.h"
#include "menu/screens/screens.h"
#include "menu/widgets/lists/list.h"
#include "missions/missiontable.h"
#include "net/session/session.h"
#include "server/cycle.h"

static constexpr ScreenWindows SINGLE_PLAYER{"SINGLE_PLAYER"};

static int chosen = -1;   // in mission_Table

static const MissionEntry* ChosenMission() {
    return chosen >= 0 && chosen < std::ssize(mission_Table) ? &mission_Table[chosen] : nullptr;
}

static void Choose(int index) {
    server_MissionCycleReset();   // of the last game that was hosted
    chosen = index;
}

static void spscr_StartMission() {
    const MissionEntry* mission = ChosenMission();
    if (!mission || mainmenu_Wish != WISH_NONE) return;
    game_Start.missionFile = mission->fileName;
    game_Start.looseFile = mission->loose;
    if (PlayerProfile* profile = profile_Current()) profile->campaign = mission->campaign;
    cfg_SaveGameCfg();
    if (net_StartSinglePlayer()) mainmenu_Wish = WISH_PLAY;
}

static void spscr_OnMissionList(MenuEvent event, const WindowEvent& data, int) {
    Choose(data.As<ListItemEvent>().value);
    const MissionEntry* mission = ChosenMission();
    if (!mission) return;
    SINGLE_PLAYER.SetText("BRIEFING", mission->briefing);
    SINGLE_PLAYER.Enable("ACCEPT", true);
    if (event == EVENT_ITEM_ACTIVATED) spscr_StartMission();
}

static void spscr_OnAccept(MenuEvent, const WindowEvent&, int) {
    if (!SINGLE_PLAYER.IsVisible("CA_MISSION_LIST")) {
        auto* list = SINGLE_PLAYER.Find<_ListWnd>("IA_LIST");
        if (!list || !list->IsVisible()) return;
        Choose(list->GetSelectedValue());
    }
    spscr_StartMission();
}

void spscr_Setup() {
    SINGLE_PLAYER.On("IA_LIST", HEAR_ITEMS, spscr_OnMissionList);
    SINGLE_PLAYER.On("ACCEPT", HEAR_PRESS, spscr_OnAccept);
    SINGLE_PLAYER.Enable("ACCEPT", false);
}

static void ListMissions(_ListWnd* list) {
    list->DeleteItem(LIST_ALL);
    for (int index = 0; index < std::ssize(mission_Table); ++index) {
        const MissionEntry& mission = mission_Table[index];
        if (mission.gameType != GAMETYPE_SINGLE) continue;
        const std::string& title = mission.title.empty() ? mission.fileName : mission.title;
        list->InsertItemValue((mission.loose ? "*" : "") + title, index);
    }
}

void spscr_Refresh() {
    if (auto* list = SINGLE_PLAYER.Find<_ListWnd>("IA_LIST")) ListMissions(list);
    SINGLE_PLAYER.Enable("ACCEPT", false);
    SINGLE_PLAYER.SetText("BRIEFING", "");
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}
