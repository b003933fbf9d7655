#include "support/program.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/input/keyboard.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "menu/frontend.h"
#include "menu/widgets/lists/combo.h"
#include "net/session/session.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "shell/start/startup.h"
#include "support/places.h"
#include "support/window.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"
#include <filesystem>

MenuProgram::MenuProgram(int width, int height, const std::string& expansion) : state_(&menus_MainMenu) {
    test_LinkContent();
    game_DebugFlags |= DEBUG_IGNORE_PLAYERS;
    main_Switches = {};
    main_Switches.windowed = true;
    if (width) test_OpenWindow();
    game_Start.mission_file.clear();   // nothing was played yet
    cfg_Settings = {};
    cfg_Settings.enable_keyboardtips = cfg_Settings.enable_gameplaytips = 0;   // Escape would close a tip first
    cfg_Settings.expansion = expansion;
    if (width) {
        cfg_Settings.video_width = width;
        cfg_Settings.video_height = height;
    }
    StayOnThisMachine(/*port=*/9);   // whoever opens the LAN screen searches; nobody hosts there
    cfg_SaveGameCfg();               // the start reads it again
    main_OpenModules();
    profile_SetName(profile_Current(), "Tess");   // or the LAN screen asks for one
    state_->enter();
    MoveTo({MENU_GRID_WIDTH - 100, 20});
}

MenuProgram::~MenuProgram() {
    if (state_ && state_->leave) state_->leave();
    if (state_ == &loop_State) net_LeaveGame(EXIT_LEFT);
    main_CloseModules();
    game_DebugFlags &= ~DEBUG_IGNORE_PLAYERS;
    game_Role = {};
    state_Run(nullptr);
    for (const char* kept : {"game.cfg", "player.sav", "weapon.sav", "campaign.txt"}) std::filesystem::remove(kept);
}

void MenuProgram::StayOnThisMachine(int port) {
    cfg_Settings.mpipaddressstring = "127.0.0.1";
    cfg_Settings.mplanclientport = cfg_Settings.mplanserverport = {0, 0, 1, 0};   // any free one
    if (port) cfg_Settings.mplanservertojoinport = {port, port, 1, 0};
}

void MenuProgram::TickOnce() {
    if (!state_ || !state_->tick()) return;
    if (state_->leave) state_->leave();
    state_ = state_TakeNext();
    if (state_ && state_->enter) state_->enter();
    if (!draws_every_tick) game_Session.black_frames = 0;
}

void MenuProgram::Tick(int ticks) {
    for (int i = 1; i <= ticks; ++i) {
        TickOnce();
        bool draws = i == ticks || draws_every_tick;
        if (draws && state_ && state_->draw && !state_IsNextQueued()) state_->draw();
    }
}

Picture MenuProgram::Draw() {
    for (int i = 0; i < 3; ++i) Tick();
    GpuRect all;
    Ghw::GetViewportRect(&all);
    Picture picture(all.right, all.bottom);
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

std::string MenuProgram::State() const { return state_ ? state_->name : ""; }

std::string MenuProgram::Screen() const {
    const char* name = mnu_Menu->GetActiveScreenName();
    return name ? name : "";
}

MenuPoint MenuProgram::Middle(std::string_view window) const {
    _Window* found = Find(window);
    if (!found) log_Problem("The screen \"%s\" has no window %s", Screen().c_str(), std::string(window).c_str());
    MenuRect rect = found ? found->GetScreenRect() : MenuRect{};
    return {rect.left + rect.Width() / 2, rect.top + rect.Height() / 2};
}

MenuPoint MenuProgram::InRow(std::string_view list, int row) const {
    auto* found = Find<_ListWnd>(list);
    if (!found) return Middle(list);
    MenuRect rect = found->GetScreenRect();
    return {rect.left + 20, rect.top + rect.Height() * (2 * row + 1) / (2 * found->GetRowCount())};
}

void MenuProgram::MoveTo(MenuPoint at) {
    MenuPoint from = pixel_;
    pixel_ = mnu_Menu->GetScale().ToScreen(at);
    mouse_OnInput(
        {.action = MouseAction::Move, .x = pixel_.x, .y = pixel_.y, .dx = pixel_.x - from.x, .dy = pixel_.y - from.y});
}

void MenuProgram::Button(MouseAction action, int button, int clicks) {
    mouse_OnInput({.action = action, .x = pixel_.x, .y = pixel_.y, .button = button, .clicks = clicks});
}

void MenuProgram::Click(MenuPoint at) {
    MoveTo(at);
    Button(MouseAction::Press);
    Button(MouseAction::Release);
    Tick(2);
}

void MenuProgram::DoubleClick(MenuPoint at) {
    Click(at);
    Button(MouseAction::Press, 1, 2);
    Button(MouseAction::Release);
    Tick(2);
}

void MenuProgram::ClickItem(std::string_view list, std::string_view text) {
    auto* found = Find<_ListWnd>(list);
    int item = 0, count = found ? found->GetItemCount() : 0;
    while (item < count && !found->GetItemText(item).starts_with(text)) ++item;
    if (item == count) return log_Problem("No item of %s begins so: %s", std::string(list).c_str(), text.data());
    found->ScrollTo(item);
    Click(InRow(list, item - found->GetFirstRow()));
}

// The list drops over the page; its rows are 22 units high.
void MenuProgram::Choose(std::string_view combo, std::string_view text) {
    auto* box = Find<_ComboWnd>(combo);
    if (!box || !box->IsVisible()) return log_Problem("No combo box shows: %s", std::string(combo).c_str());
    _ListWnd& list = box->GetList();
    int row = 0, count = list.GetItemCount();
    while (row < count && list.GetItemText(row) != text) ++row;
    if (row == count) return log_Problem("%s has no %s", std::string(combo).c_str(), std::string(text).c_str());
    Click(combo);
    list.ScrollTo(row);
    MenuRect rect = list.GetScreenRect();
    Click({rect.left + 20, rect.top + 11 + 22 * (row - list.GetFirstRow())});
}

std::string MenuProgram::Chosen(std::string_view combo) const {
    const _ListWnd& list = Find<_ComboWnd>(combo)->GetList();
    return list.CountSelected() ? std::string(list.GetItemText(list.GetFirstSelected())) : "";
}

void MenuProgram::Drag(MenuPoint from, MenuPoint to, int button) {
    MoveTo(from);
    Button(MouseAction::Press, button);
    Tick();
    MoveTo(to);
    Button(MouseAction::Release, button);
    Tick(2);
}

void MenuProgram::Wheel(int notches) {
    mouse_OnInput({.action = MouseAction::Wheel, .x = pixel_.x, .y = pixel_.y, .wheel = notches});
    Tick(2);
}

void MenuProgram::Key(int code) {
    for (bool down : {true, false}) key_OnKey({.code = static_cast<uint8_t>(code), .down = down});
    Tick(2);
}

void MenuProgram::Type(std::string_view text) {
    for (char character : text) key_OnCharacter(static_cast<uint8_t>(character));
    Tick(2);
}

void MenuProgram::ChooseMission(std::string_view title) {
    if (Screen() == "STARTUP") Click("PLAY_ALONE");
    ClickItem("IA_LIST", title);
    Click("ACCEPT");
    Tick(2);
}

void MenuProgram::ComeIn(int row) {
    Tick(20);
    Click(InRow("SPAWNPOINTS_LIST", row));
    Tick(20);   // its frame finds the player back
    Tick(2);
}

static DCB* FindArmory() {
    for (StaticDcb& object : dcb_Static())
        if (object.item && object.item->attrib & ITEM_ARMORY) return &object;
    return nullptr;
}

bool MenuProgram::WalkToArmory() {
    constexpr Angle HALF_TURN = INT32_MIN;
    DCB* armory = FindArmory();
    if (!armory || !player_Local) return false;
    FixedVec before;
    geo_RotatePoint(sim_GetObjectMatrix(armory), {5 * FIXED_ONE, 0, FIXED_ONE}, &before);
    player_Local->pose = {armory->pose.position + before, armory->pose.yaw + HALF_TURN, 0, 0};
    sim_UpdateSupport(player_Local);
    sim_ResetMotionState(player_Local);
    key_OnKey({.code = 'W', .down = true});
    for (int i = 0; i < 200 && !(player_Local->flags & DCB_AT_ARMORY); ++i) TickOnce();
    key_OnKey({.code = 'W', .down = false});
    Tick(2);
    return player_Local->flags & DCB_AT_ARMORY;
}

void test_InstallDawn() {
    std::filesystem::create_directories("expansion/dawn");
    for (const char* file : {"expansion/dawn/dawn.pff", "expansion/dawn/info.txt"}) {
        std::filesystem::remove(file);
        std::filesystem::create_symlink(test_BuildPath("content/") + file, file);
    }
}

void test_InstallGallery() {
    Bytes page;
    file_ReadDiskAll(test_SourcePath("tests/menu/screens/gallery.mnu"), &page);
    std::string text(page.begin(), page.end()), rows;
    for (int i = 0; i < 2000; ++i)
        rows += text_Format("<ROW><ITEM VALUE=%d>Server %04d</ITEM><ITEM COLUMN=1>%d</ITEM></ROW>\n", i, i,
                            (i * 7919 + 5) % 2000);
    std::string_view mark = "<!-- rows -->";
    text.replace(text.find(mark), mark.size(), rows);
    std::filesystem::create_directories("expansion/gallery");
    file_Replace("expansion/gallery/gallery.pff", pff_Build({{"main.mnu", Bytes(text.begin(), text.end())}}));
}
