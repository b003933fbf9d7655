#include "menu/screens/player/player.h"
#include "core/text/format.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "menu/cache/caches.h"
#include "menu/frontend.h"
#include "menu/screens/player/loadout.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/text/edit.h"
#include "missions/campaign.h"
#include "world/objects/avatars.h"
#include <algorithm>

static constexpr size_t NAME_LENGTH = 16;
static constexpr int NOBODY = 255;   // where no nationality or division can be chosen

// Those of group 0 are men's, of group 1 women's.
static constexpr struct {
    int id, group;
} VOICES[] = {{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {6, 0}, {7, 1}, {8, 1}, {10, 0}, {11, 1}};

static int editedSide = 0;    // 0 blue, 1 red
static int editedClass = 0;   // whose loadout the weapon lists show

int playerinfo_EditedSide() { return editedSide; }

static LoadoutSide* Side() {
    LoadoutRecord* loadout = profile_CurrentLoadout();
    return loadout ? &loadout->side[editedSide] : nullptr;
}

uint16_t playerinfo_Combination() { return Side() ? Side()->combination : 0; }

// ---- Lists ----

template <typename Value> static void TakeSelected(const char* window, Value* value) {
    const _ListWnd* list = PLAYER_INFO.FindList(window);
    if (list && list->CountSelected()) *value = static_cast<Value>(list->GetSelectedValue());
}

static const char* AvatarText(const char* key) { return text_GetGameStringOr("Avatars", key, key); }

static std::string MenuText(const char* window, const std::string& key) {
    const _Window* found = PLAYER_INFO.Find(window);
    return found ? found->LookUpText(key) : key;
}

// Fills a list with what is named, and moves a choice that players cannot make to the first that they can.
static void FillChoices(const char* window, int count, uint8_t* chosen, const char* (*name)(int),
                        bool (*isEnabled)(int)) {
    _ListWnd* list = PLAYER_INFO.FindList(window);
    if (list) list->DeleteItem(LIST_ALL);
    int first = NOBODY;
    bool known = false;
    for (int i = 0; i < count; ++i) {
        const char* key = name(i);
        if (!key) continue;
        bool enabled = isEnabled(i);
        if (enabled && first == NOBODY) first = i;
        known = known || (enabled && i == *chosen);
        if (!list) continue;
        list->InsertItemValue(AvatarText(key), i);
        list->EnableItem(list->GetItemCount() - 1, enabled);
    }
    if (!known) *chosen = static_cast<uint8_t>(first);
    if (list && *chosen != NOBODY) list->SelectItemByValue(*chosen);
}

static void playerinfo_FillVoices() {
    int& voice = profile_Current()->voice[editedSide];
    _ListWnd* list = PLAYER_INFO.FindList("PLAYERVOICE");
    if (list) {
        list->DeleteItem(LIST_ALL);
        list->InsertItemValue(MenuText("PLAYERVOICE", "DEFAULT_VOICE"), 0);
    }
    bool known = false;
    for (auto [id, group] : VOICES) {
        if (group != avatar_Table.GetComboKey(playerinfo_Combination())) continue;
        known = known || id == voice;
        if (list) list->InsertItemValue(MenuText("PLAYERVOICE", text_Format("CHARVOICE_%d", id)), id);
    }
    if (!known) voice = 0;
    if (list) list->SelectItemByValue(voice);
}

static void playerinfo_FillCombinations() {
    LoadoutSide& side = *Side();
    std::vector<uint16_t> codes = avatar_Table.ListCombos(side.nationality, side.division);
    if (!codes.empty() && std::ranges::find(codes, side.combination) == codes.end()) side.combination = codes[0];
    if (_ListWnd* list = PLAYER_INFO.FindList("COMBO_LIST")) {
        list->DeleteItem(LIST_ALL);
        for (uint16_t code : codes)
            list->InsertItemValue(text_Format("%s - %s", AvatarText(avatar_Table.GetComboName1(code)),
                                              AvatarText(avatar_Table.GetComboName2(code))),
                                  code);
        list->SelectItemByValue(side.combination);
    }
    playerinfo_FillVoices();
}

static void playerinfo_FillDivisions() {
    FillChoices(
        "DIVISION", AVATAR_ENTRIES, &Side()->division,
        [](int entry) { return avatar_Table.GetEntryName(Side()->nationality, entry); },
        [](int entry) { return avatar_Table.IsEntryEnabled(Side()->nationality, entry); });
}

static void playerinfo_FillNationalities() {
    FillChoices(
        "NATIONALITY", AVATAR_ROWS, &Side()->nationality,
        [](int row) {
            const AvatarRow* nation = avatar_Table.GetDivision(row);
            return nation && (nation->side != 0) == (editedSide != 0) ? nation->name.c_str() : nullptr;
        },
        [](int row) { return avatar_Table.IsDivisionEnabled(row); });
}

static std::string ProfileLine(int index) {
    std::string key = text_Format("PROFILE_%d", index), label = MenuText("PLAYER", key);
    if (label == key) label = text_Format("Profile %d", index);
    const PlayerProfile& profile = profile_Store.profiles[static_cast<size_t>(index)];
    return label + " (" + (profile.noName ? profile_DefaultName() : profile.name) + ")";
}

static void ShowProfileNames() {
    _ListWnd* list = PLAYER_INFO.FindList("PLAYER");
    for (int i = 0; list && i < list->GetItemCount(); ++i) list->SetItemText(i, ProfileLine(list->GetItemValue(i)));
}

static void playerinfo_ShowSide(int side) {
    editedSide = side;
    const PlayerProfile* profile = profile_Current();
    if (!profile) return;
    if (auto* check = PLAYER_INFO.Find<_CheckWnd>("OPTIONS_AUTORELOAD"))
        check->SetCheck(profile->autoReload ? CHECK_ON : CHECK_OFF);
    if (auto* check = PLAYER_INFO.Find<_CheckWnd>("OPTIONS_AUTOMEDIC"))
        check->SetCheck(profile->noAutoMedic ? CHECK_OFF : CHECK_ON);
    editedClass = profile_CurrentLoadout()->side[0].characterClass;
    if (_ListWnd* list = PLAYER_INFO.FindList("PLAYERCLASS")) list->SelectItemByValue(editedClass);
    playerinfo_FillNationalities();
    playerinfo_FillDivisions();
    playerinfo_FillCombinations();
    PLAYER_INFO.SetText("PLAYERNAME", profile->name);
    auto text = static_cast<size_t>(editedClass - FIRST_CLASS);
    if (text >= Side()->texts.size()) text = 0;
    playerinfo_FillWeaponLists(PLAYER_INFO, {editedSide, editedClass}, Side()->texts[text]);
}

// ---- Storing ----

static void StoreName() {
    auto* edit = PLAYER_INFO.Find<_EditWnd>("PLAYERNAME");
    if (!edit) return;
    profile_SetName(profile_Current(), edit->GetText());
    ShowProfileNames();
}

// The weapons belong to the class that was shown, also when another one has just been chosen.
static void playerinfo_StoreScreen() {
    PlayerProfile* profile = profile_Current();
    if (!profile) return;
    for (LoadoutSide& side : profile_CurrentLoadout()->side) TakeSelected("PLAYERCLASS", &side.characterClass);
    TakeSelected("NATIONALITY", &Side()->nationality);
    TakeSelected("DIVISION", &Side()->division);
    TakeSelected("COMBO_LIST", &Side()->combination);
    if (auto* check = PLAYER_INFO.Find<_CheckWnd>("OPTIONS_AUTORELOAD"))
        profile->autoReload = check->GetCheck() == CHECK_ON;
    if (auto* check = PLAYER_INFO.Find<_CheckWnd>("OPTIONS_AUTOMEDIC"))
        profile->noAutoMedic = check->GetCheck() != CHECK_ON;
    StoreName();
    auto text = static_cast<size_t>(editedClass - FIRST_CLASS);
    if (text < Side()->texts.size()) Side()->texts[text] = playerinfo_BuildLoadoutString();
}

// ---- The player's choices ----

static void OnSide(MenuEvent, const WindowEvent&, int side) {
    playerinfo_StoreScreen();
    playerinfo_ShowSide(side);
}

static void OnProfile(MenuEvent event, const WindowEvent& data, int) {
    int chosen = data.As<ListItemEvent>().value;
    if (event != EVENT_ITEM_SELECTED || chosen == cfg_Settings.player_index) return;
    playerinfo_StoreScreen();
    cfg_Settings.player_index = chosen;
    profile_Select(chosen);
    playerinfo_ShowSide(editedSide);
}

static void OnAccept(MenuEvent, const WindowEvent&, int) {
    playerinfo_StoreScreen();
    profile_Save();
    cfg_SaveGameCfg();   // who plays
    mnu_Menu->PopScreen();
}

static void OnName(MenuEvent event, const WindowEvent&, int) {
    PlayerProfile* profile = profile_Current();
    auto* box = PLAYER_INFO.Find<_EditWnd>("PLAYERNAME");
    if (event != EVENT_TEXT_CHANGED || !profile || !box) return;
    box->Respell(profile_SpellInName);
    profile->name = box->GetText().substr(0, NAME_LENGTH);
    profile->noName = profile->name.empty();
    ShowProfileNames();
}

static void OnNationality(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_ITEM_SELECTED || !Side()) return;
    Side()->nationality = static_cast<uint8_t>(data.As<ListItemEvent>().value);
    Side()->division = 0;
    playerinfo_FillDivisions();
    playerinfo_FillCombinations();
}

static void OnDivision(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_ITEM_SELECTED || !Side()) return;
    Side()->division = static_cast<uint8_t>(data.As<ListItemEvent>().value);
    playerinfo_FillCombinations();
}

static void OnCombination(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_ITEM_SELECTED || !Side()) return;
    Side()->combination = static_cast<uint16_t>(data.As<ListItemEvent>().value);
    playerinfo_FillVoices();
}

static void OnVoice(MenuEvent event, const WindowEvent& data, int) {
    if (event == EVENT_ITEM_SELECTED && profile_Current())
        profile_Current()->voice[editedSide] = data.As<ListItemEvent>().value;
}

static void OnTestVoice(MenuEvent, const WindowEvent&, int) {
    if (!profile_Current()) return;
    int voice = profile_Current()->voice[editedSide];
    if (!voice) voice = avatar_Table.GetComboFlags(playerinfo_Combination());
    SndCache_Play(text_Format("VOICE_%d", voice), /*volume=*/255, SndCache_Open("menu.lwf"));
}

static void OnClass(MenuEvent event, const WindowEvent&, int) {
    if (event != EVENT_ITEM_SELECTED) return;
    playerinfo_StoreScreen();
    playerinfo_ShowSide(editedSide);
}

static void playerinfo_ConfirmReset(MenuEvent, const WindowEvent&, int) {
    if (cfg_Settings.player_index < PROFILES) profile_SetDefaults(cfg_Settings.player_index);
    campaign_Forget(cfg_Settings.player_index);
    playerinfo_Refresh();
}

// ---- The screen ----

void playerinfo_Setup() {
    PLAYER_INFO.On("SIDE_BLUE", HEAR_PRESS, OnSide, 0);
    PLAYER_INFO.On("SIDE_RED", HEAR_PRESS, OnSide, 1);
    PLAYER_INFO.On("PLAYER", HEAR_ITEMS, OnProfile);
    PLAYER_INFO.On("QUERY_YES", HEAR_PRESS, playerinfo_ConfirmReset);
    PLAYER_INFO.On("ACCEPT", HEAR_PRESS, OnAccept);
    PLAYER_INFO.On("PLAYERNAME", HEAR_EDIT, OnName);
    PLAYER_INFO.On("PLAYER_PREVIEW", HEAR_DRAW, playerinfo_DrawPreview);
    PLAYER_INFO.On("NATIONALITY", HEAR_ITEMS, OnNationality);
    PLAYER_INFO.On("DIVISION", HEAR_ITEMS, OnDivision);
    PLAYER_INFO.On("COMBO_LIST", HEAR_ITEMS, OnCombination);
    PLAYER_INFO.On("PLAYERVOICE", HEAR_ITEMS, OnVoice);
    PLAYER_INFO.On("TESTPLAYERVOICE", HEAR_PRESS, OnTestVoice);
    PLAYER_INFO.On("PLAYERCLASS", HEAR_ITEMS, OnClass);
    loadout_SetUpPage(PLAYER_INFO);
}

void playerinfo_Refresh() {
    profile_Select(cfg_Settings.player_index);
    if (_ListWnd* list = PLAYER_INFO.FindList("PLAYER")) {
        list->DeleteItem(LIST_ALL);
        for (int i = 0; i < PROFILES; ++i) list->InsertItemValue(ProfileLine(i), i);
        list->SelectItemByValue(profile_Store.current);
    }
    const auto* blue = PLAYER_INFO.Find<_RadioWnd>("SIDE_BLUE");
    playerinfo_ShowSide(blue && !blue->IsChecked() ? 1 : 0);
    playerinfo_InitPreview();
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}

void playerinfo_Deactivate() { playerinfo_ReleasePreview(); }
