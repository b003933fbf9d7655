#include "cine/editor/editor.h"
#include "cine/editor/dialogs.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "hud/toolkit/draw.h"
#include "input/input.h"
#include "input/recording.h"
#include "menu/ingame.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <array>
#include <utility>

enum Leaving { STAYS, LEAVES, RESTARTS };

static struct {
    std::array<std::string, 3> messages;
    CineEvent* selected = nullptr;
    Leaving leaving = STAYS;   // once this tick's dialogs are through
    bool walking = false;
    bool wasPaused = false, wasIgnored = false;
} editor;

bool cineed_IsOpen() { return cine_Player.editing; }

void cineed_AddMessage(std::string_view text) {
    std::rotate(editor.messages.begin(), editor.messages.begin() + 1, editor.messages.end());
    editor.messages.back() = text.substr(0, 255);
}

static void ReportFailure(const std::string& text) {
    cineed_AddMessage(text);
    dlg_ShowMessage("Error", text);
}

// --- The camera

FixedPose cineed_GetCameraView() {
    constexpr int CAMERA_ITEM = 6001;
    constexpr Fixed EYE_HEIGHT = 4 * FIXED_ONE;
    int item = itm_FindById(CAMERA_ITEM);
    for (int pool = 0; item && pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i)
            if (const DCB* object = dcb_GetObject(pool, i); object->item_index == item) {
                FixedVec at = object->pose.position;
                return {{at.x, at.y, at.z + EYE_HEIGHT}, object->pose.yaw, 0, 0};
            }
    return cine_GetPlayersView();
}

// --- Open and closed

static bool MayOpen() {
    bool alone = !game_Role.network_game && !rec_IsPlaying() && !rec_IsRecording();
    return alone && !game_Session.game_over && !mainmenu_IsInGameMenuUp();
}

// The picture's size, also where there is none.
static std::pair<int, int> PictureSize() {
    bool drawn = Ghw::GetDevice();
    return drawn ? std::pair(scr_Main.width, scr_Main.height) : std::pair(HUD_WIDTH, HUD_HEIGHT);
}

static void SetFlag(uint32_t* flags, uint32_t flag, bool on) { *flags = on ? *flags | flag : *flags & ~flag; }

static void Open() {
    CinePlayer& p = cine_Player;
    editor = {.wasPaused = (game_Flags & GAME_PAUSED) != 0,
              .wasIgnored = (game_DebugFlags & DEBUG_IGNORE_PLAYERS) != 0};
    p.editing = true;
    if (p.tick >= 0) p.editor_tick = p.tick;
    cine_ShowTick(p.editor_tick);
    game_Flags |= GAME_PAUSED;
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    if (!cam_View.target) cam_SetTarget(player_Local, CAMERA_EYES);   // the player has not seen a frame yet
    inp_ClearControls();
    dlg_Open();
    mouse_Capture(false);
    auto [width, height] = PictureSize();
    mouse_MoveTo(width / 2, height / 2);
    if (!p.head) cineed_AddMessage("The list is empty: load a file before you save one.");
}

static void Close() {
    const std::string& name = cine_File.name.empty() ? game_Start.mission_file : cine_File.name;
    // After a restart the list is empty, and the last one is still worth keeping.
    if (cine_Player.head) cine_Save(file_SetExtension(name, "oln"), /*withBackup=*/false);
    cine_Player.editing = false;
    dlg_Close();
    SetFlag(&game_Flags, GAME_PAUSED, editor.wasPaused);
    SetFlag(&game_DebugFlags, DEBUG_IGNORE_PLAYERS, editor.wasIgnored);
    key_FlushEvents();
    inp_ClearControls();
    mouse_Capture(true);
    mouse_Read();
    editor = {};
}

void cineed_ToggleEditor() {
    if (cineed_IsOpen())
        Close();
    else if (MayOpen())
        Open();
    else
        hud_AddThirdLogMessage("The cinematic editor opens only in a running mission that you play alone",
                               static_cast<int>(COLOUR_GREY), LOG_TICKS);
}

void cineed_EndMission() {
    if (cineed_IsOpen()) Close();
}

// --- Walking about

// While the right button is held the game has keyboard and mouse, and goes on.
static void SetWalking(bool on) {
    editor.walking = on;
    dlg_ListenToUser(!on);
    mouse_Capture(on);
    mouse_Read();
    key_FlushEvents();
    inp_ClearControls();
    SetFlag(&game_Flags, GAME_PAUSED, !on);
}

static void TickWalking() {
    bool held = mouse_Buttons() & BUTTON_RIGHT;
    if (held != editor.walking && (editor.walking || !dlg_IsMouseOver())) SetWalking(held);
    if (editor.walking) inp_Tick();
}

// --- Files

// Copies go where the author chooses, once. Without a choice they lie beside the program.
static void AskBackupFolder(const std::function<void(bool chosen)>& then) {
    static constexpr FileFilter FILTERS[] = {{"Cinematic File (*.CIN)", "*.CIN"}, {"All Files", "*.*"}};
    std::string name = cine_File.name.empty() ? file_SetExtension(game_Start.mission_file, "cin") : cine_File.name;
    dlg_AskFile({"Select Backup CIN file Location", FILTERS, name, "Save"}, [=](const std::string& path) {
        std::string chosen(file_BareName(path));
        if (!path.empty()) {
            if (!name_Same(chosen, name)) cine_SetFileName(chosen);
            std::string folder = path.substr(0, path.size() - chosen.size());
            cine_File.backup_folder = folder.empty() ? "./" : folder;
        }
        then(!path.empty());
    });
}

static bool Write() {
    bool saved = cine_Save({}, /*withBackup=*/true);
    if (saved)
        cineed_AddMessage("CINE File Saved.");
    else
        ReportFailure("The CINE file or its backups could NOT be saved.");
    return saved;
}

// A list that could not be saved stays open.
static void Save(Leaving afterwards) {
    auto write = [afterwards](bool) {
        if (Write()) editor.leaving = afterwards;
    };
    if (cine_File.backup_folder.empty())
        AskBackupFolder(write);
    else
        write(true);
}

static void SaveAs() {
    AskBackupFolder([](bool chosen) {
        if (chosen) Write();
    });
}

static void Load() {
    static constexpr FileFilter FILTERS[] = {
        {"Cinematic File (*.C*)", "*.C*"}, {"End Cinematic File (*.E*)", "*.E*"}, {"All Files", "*.*"}};
    std::string name = file_SetExtension(game_Start.mission_file, "cin");
    dlg_AskFile({"Select CIN file to Load", FILTERS, name, "Open"}, [](const std::string& path) {
        if (path.empty()) return;
        if (!cine_FileExists(path)) return ReportFailure("There is no CINE file " + path + ".");
        cine_FreeEvents();
        if (cine_Load(path))
            cineed_AddMessage("CINE File Loaded.");
        else
            ReportFailure("The CINE file is damaged: only its beginning was loaded.");
        cine_SetFileName(file_BareName(path));
        cine_ShowTick(cine_Player.editor_tick);
    });
}

// --- The list

void cineed_RemoveSystemEvents() { cine_RemoveSystemEvents(); }

static void ToggleSystemEvents() {
    cine_File.editor_flags ^= CINE_USE_SYSTEM_EVENTS;
    if (cine_File.editor_flags & CINE_USE_SYSTEM_EVENTS) return;
    dlg_Ask("Anti-System Generation Coalition", "Do you want to remove all system generated events?", ANSWER_YES,
            [](DialogAnswer answer) {
                if (answer == ANSWER_YES) {
                    cineed_RemoveSystemEvents();
                    cine_ShowTick(cine_Player.editor_tick);
                } else {
                    for (CineEvent* e = cine_Player.head; e; e = e->next) e->system_made = false;
                }
            });
}

static void AskToDelete(CineEvent* event) {
    dlg_Ask("Event Killer!", "Do you really want to delete this event?", ANSWER_NO, [event](DialogAnswer answer) {
        if (answer == ANSWER_NO) return;
        cine_DeleteEvent(event);
        cine_ShowTick(cine_Player.editor_tick);
    });
}

static void ShowMenus() {
    if (!dlg_BeginMenuBar()) return;
    if (dlg_BeginMenu("&File")) {
        if (dlg_MenuItem("&Load")) Load();
        if (dlg_MenuItem("&Save")) Save(STAYS);
        if (dlg_MenuItem("Save &As...")) SaveAs();
        if (dlg_MenuItem("Exit, Save, &Restart")) Save(RESTARTS);
        if (dlg_MenuItem("E&xit")) editor.leaving = LEAVES;
        dlg_EndMenu();
    }
    if (dlg_BeginMenu("&Options")) {
        uint32_t flags = cine_File.editor_flags;
        if (dlg_MenuItem("Display time in &ticks", flags & CINE_SHOW_TICKS)) cine_File.editor_flags ^= CINE_SHOW_TICKS;
        if (dlg_MenuItem("Use &System Generated Events", flags & CINE_USE_SYSTEM_EVENTS)) ToggleSystemEvents();
        dlg_EndMenu();
    }
    dlg_EndMenuBar();
}

static void ShowEvents() {
    static constexpr ListColumn COLUMNS[] = {{"Start", 10}, {"End", 10}, {"Event", 16}};
    bool there = false;
    dlg_BeginList(COLUMNS, /*rows=*/16);
    for (CineEvent* e = cine_Player.head; e; e = e->next) {
        ListClick click = dlg_ListRow(
            {cineed_ShowTime(e->start), cineed_ShowTime(e->start + e->duration), cineed_GetTypeName(e->GetTypeId())},
            e == editor.selected);
        if (click != LIST_NONE) editor.selected = e;
        if (click == LIST_DOUBLE_CLICK) cineed_OpenEditDialog(e, [](bool) {});
        there |= e == editor.selected;
    }
    dlg_EndList();
    if (!there) editor.selected = nullptr;
}

static void ShowEditor() {
    dlg_BeginWindow("Cinematic Editor");
    ShowMenus();
    ShowEvents();
    if (dlg_Button("Insert Event")) cineed_OpenInsertDialog();
    dlg_SameLine();
    if (dlg_Button("Delete Event") && editor.selected) AskToDelete(editor.selected);
    if (dlg_Button("Save, Exit && Restart")) Save(RESTARTS);
    dlg_Text("The picture shows " + cineed_ShowTime(cine_Player.editor_tick) + ".");
    dlg_Text("Hold the right mouse button to walk.");
    for (const std::string& message : editor.messages) dlg_Text(message);
    dlg_EndWindow();
}

void cineed_Tick() {
    TickWalking();
    if (!cineed_IsOpen()) return;   // walked out of the mission, or closed by a command
    auto [width, height] = PictureSize();
    dlg_Begin(width, height);
    ShowEditor();
    dlg_End();
    Leaving leaving = std::exchange(editor.leaving, STAYS);
    if (leaving != STAYS) Close();
    if (leaving == RESTARTS) game_ExitReason = EXIT_RESTART;
}

void cineed_Draw() {
    if (!cineed_IsOpen() || !Ghw::GetDevice()) return;
    dlg_Draw(*Ghw::GetDevice());
    Ghw::ResetStateCache();
}
