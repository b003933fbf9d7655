// The HUD and the overlays over the island. A picture with several scenes has them side by side, each at its own size.
#include "combat/player/aim/aim.h"
#include "combat/player/player.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/slots/rounds.h"
#include "core/text/ascii.h"
#include "game/text/messages.h"
#include "gfx/ghw/frame/scene.h"
#include "hud/debug/dbginfo.h"
#include "hud/map/map.h"
#include "hud/markers.h"
#include "hud/messageline.h"
#include "hud/overlays/neticons.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "hud/stage.h"
#include "input/console/console.h"
#include "missions/events/facts/outcome.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/session/quality.h"
#include "support/missions/driven.h"
#include "support/sound.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <utility>

namespace {

// Puts scenes into a grid, row by row from the left. The first scene sets the size of a cell, so
// the others must have the same size, and the list must not be empty.
Picture Sheet(const std::vector<Picture>& scenes, size_t across) {
    int width = scenes[0].width, height = scenes[0].height;
    // The number of rows is rounded up: five scenes at two across need (5 + 1) / 2 = 3 rows, and
    // the last cell gets no scene.
    Picture sheet(width * static_cast<int>(across), height * static_cast<int>((scenes.size() + across - 1) / across));
    for (size_t n = 0; n < scenes.size(); ++n)
        for (int y = 0; y < height; ++y)
            std::copy_n(scenes[n].pixels.begin() + y * width, width,
                        sheet.pixels.begin() + (static_cast<int>(n / across) * height + y) * sheet.width +
                            static_cast<int>(n % across) * width);
    return sheet;
}

// On the path below the village, with a friend ahead, a few words said and a hit from the left.
void OnThePath(PlayedGame& game) {
    game.Place(-88, -60, 35);
    game.Play(130);
    DCB* comrade = dcb_FindBySsn(SSN_FRIEND);
    // Both poses are set, so that he doesn't appear to be on his way from where he stood before.
    comrade->pose.position = comrade->previous.position = Beside(game, 9, 2.5f);
    StageWaypoint(Beside(game, 240, -70));
    FireBurst(game, 24);
    hud_AddChatMessage("Holt: Sandbags ahead, two behind them.", -1, LOG_TICKS);
    overlay_PostSystemMessage("New objective:", 0, "");
    overlay_PostSystemMessage("Clear the village.", 0, "");
    // Two thirds of the health are left, which gives the display something between full and empty.
    game.player->health = static_cast<int16_t>(game.player->health * 2 / 3);
    game.Draw();
    hud_AddDirMarker(nullptr, Beside(game, 0, 30), MARKER_HURT);
    hud_AddDirMarker(nullptr, Beside(game, 30, -30), MARKER_NEAR_MISS);
    // Goes on to a tick with this bit set, which is the case for 8 ticks out of 16. The picture
    // then falls in the same half of that cycle, however long the steps before it took.
    do game.Play(1);
    while (!(game_TickCount & 8));
}

Picture ByDay(int width, int height) {
    PlayedGame game("island.bms", width, height);
    OnThePath(game);
    return game.Draw();
}

Picture ByNight(int width, int height) {
    // The hour and the night vision are set before the common scene is played, so the same steps
    // as by day run in the dark.
    PlayedGame game("island.bms", width, height);
    game.SetHour(1);
    game.Press(ACTION_NIGHT_VISION);
    OnThePath(game);
    return game.Draw();
}

// Opens a panel, takes its picture and closes it again with the menu key, so that calls can follow
// one another on the same game.
Picture With(PlayedGame& game, int action) {
    game.Press(action);
    Picture picture = game.Draw();
    game.Press(ACTION_MENU);
    return picture;
}

Picture Panels(int width, int height) {
    PlayedGame game("island.bms", width, height);
    OnThePath(game);
    // The items of a braced list are evaluated from left to right, so the panels are opened in the
    // order written.
    std::vector<Picture> scenes = {With(game, ACTION_KEY_HELP), With(game, ACTION_BRIEFING), With(game, ACTION_HISTORY),
                                   With(game, ACTION_RADIO)};
    console_SubmitLine("frame_rate");
    // The score panel is shown while the game is paused. The second press below lets it run again
    // before the console is opened.
    game.Press(ACTION_PAUSE);
    scenes.push_back(With(game, ACTION_SCORE_PANEL));
    game.Press(ACTION_PAUSE);
    game.Press(ACTION_CONSOLE);
    // The line is typed but not sent, so the picture has the console with text in its input.
    Type(game, "debug_page 2");
    scenes.push_back(game.Draw());
    // Six scenes make three rows of two, or two rows of three at 640.
    return Sheet(scenes, width > 640 ? 2 : 3);
}

// Fills the player list as a server would, with the player and the friend as its two people. The
// entries point to objects of the game, so the friend must exist and the game must outlive their
// use.
void StagePlayers(PlayedGame& game) {
    // The list has to have its places before entries 0 and 1 are written.
    client_CreatePlayerList(4);
    client_Players.entries[0] = {
        .in_use = true, .team = 1, .object = game.player, .name = "Farrow", .quality = QUALITY_FAIR};
    PersonDcb* medic = dcb_AsPerson(dcb_FindBySsn(SSN_FRIEND));
    // The friend is a computer's soldier until this flag makes him count as a player.
    medic->flags |= DCB_PLAYER;
    medic->character_class = 5;
    client_Players.entries[1] = {.in_use = true,
                                 .slot = 1,
                                 .team = 1,
                                 .object = medic,
                                 .name = "Holt",
                                 .squad_tag = "TW",
                                 .quality = QUALITY_POOR};
    // The first team is left empty, as the teams are numbered from 1.
    client_Players.scoreboard = {
        .teams = {{}, {.result = 95, .hill = 2}, {.result = 40}}, .players = 9, .spectators = 1};
}

// Asked which saved game to load, with the first and the last place taken.
Picture SavedGames(int width, int height) {
    PlayedGame game("tarn1.bms", width, height);
    game.Play(100);
    // The digit in front picks the place and the rest is the name.
    for (std::string_view typed : {"1At the landing", "3By the gate"}) {
        game.Press(ACTION_SAVE);
        Type(game, typed);
        // Enter is sent as a press and a release; without the release it would still be down for
        // the second save.
        key_OnKey({.code = KEY_ENTER, .down = true});
        key_OnKey({.code = KEY_ENTER, .down = false});
        game.Play(30);
    }
    game.Press(ACTION_LOAD);
    Picture picture = game.Draw();
    // Saved games outlast this game, so they are deleted once the picture is taken, or later shots
    // would find them.
    save_DeleteAll();
    return picture;
}

}   // namespace

SHOT(hud_day_640) { return ByDay(640, 480); }
SHOT(hud_day_1024) { return ByDay(1024, 768); }
SHOT(hud_day_1920) { return ByDay(1920, 1080); }
SHOT(hud_day_1280) { return ByDay(1280, 720); }
SHOT(hud_day_3840) { return ByDay(3840, 2160); }
SHOT(hud_night_640) { return ByNight(640, 480); }
SHOT(hud_night_1024) { return ByNight(1024, 768); }
SHOT(hud_night_1920) { return ByNight(1920, 1080); }
SHOT(hud_panels_640) { return Panels(640, 480); }
SHOT(hud_panels_1024) { return Panels(1024, 768); }
SHOT(hud_panels_1920) { return Panels(1920, 1080); }
SHOT(hud_saves_800) { return SavedGames(800, 600); }
SHOT(hud_saves_1920) { return SavedGames(1920, 1080); }

// The three map views, the scope and the binoculars.
SHOT(hud_views) {
    PlayedGame game;
    OnThePath(game);
    std::vector<Picture> scenes;
    // The turning map is drawn first, then the map is closed and the setting taken back for the
    // two views in the loop.
    cfg_Settings.map_turns = 1;
    game.Press(ACTION_MAP);
    scenes.push_back(game.Draw());
    // The map key goes round: first view, second view, closed. These two presses close it from the
    // first view, and the one after the loop closes it from the second.
    game.Press(ACTION_MAP);
    game.Press(ACTION_MAP);
    cfg_Settings.map_turns = 0;
    for (int view = 0; view < 2; ++view) {
        game.Press(ACTION_MAP);
        scenes.push_back(game.Draw());
    }
    game.Press(ACTION_MAP);
    for (PersonDcb& other : dcb_People())   // a hit would jolt the aim
        if (other.item && &other != game.player) other.flags |= DCB_HIDDEN;
    game.Play(130);
    game.Aim("WPN_M4AUTO");
    FixedVec wall = dcb_FindBySsn(SSN_HOUSE)->pose.position + FixedVec{0, 0, 3 * FIXED_ONE};
    LookAt(game, wall);
    scenes.push_back(game.Draw());
    game.Press(ACTION_TOGGLE_SCOPE);
    game.Play(40);
    game.Press(ACTION_BINOCULARS);
    // The view is aimed again, as 40 ticks and a change of sight have passed since the first time.
    LookAt(game, wall);
    // Four frames are drawn and dropped before the one that is kept.
    for (int n = 0; n < 4; ++n) game.Draw();
    scenes.push_back(game.Draw());
    return Sheet(scenes, 2);
}

// Played: a gun's prompt and its heat, a throw's power, a grenade's distance, a lock, a hit, and the save prompt.
SHOT(hud_in_use) {
    std::vector<Picture> scenes;
    {
        ArmedGame game(800, 600);
        game.StandBehind(ArmedGame::Find(HEAVY_GUN));
        scenes.push_back(game.Draw());
        // The first press takes the gun and the one after the burst leaves it, which the launcher
        // needs.
        game.Press(ACTION_USE);
        game.Play(40);
        game.Fire(/*heldTicks=*/150);
        scenes.push_back(game.Draw());
        game.Press(ACTION_USE);
        game.Play(80);

        game.Fetch(LAUNCHER, "WPN_LAUNCHER");
        game.Place(-150, -95, 37, 12);
        game.Play(20);
        scenes.push_back(game.Draw());
        LockOnTheTruck(game);
        scenes.push_back(game.Draw());
        // The grenade is pictured while fire is still held, as the power of a throw shows only
        // before it is let go.
        game.Take("WPN_FRAG");
        game.HoldFire(90);
        scenes.push_back(game.Draw());
    }
    PlayedGame game("island.bms", 800, 600);
    game.Play(10);
    GetShotFromTheLeft(game);
    scenes.push_back(game.Draw());
    // The restart clears away the hit, so the save prompt is shown over a fresh game.
    game.Restart();
    game.Play(10);
    game.Press(ACTION_SAVE);
    // Enter is not pressed, so nothing is saved and there is nothing to delete afterwards.
    Type(game, "2At the landing");
    scenes.push_back(game.Draw());
    // Seven scenes make three rows, with one scene in the last.
    return Sheet(scenes, 3);
}

// What no weapon or vehicle of the island has: a gun's own sight, a cockpit's screen and a bay's sign; an impact's
// marker and the waypoint's level; a spotted point; a spectator's lines.
SHOT(hud_staged_sights) {
    ArmedGame game(800, 600);
    std::vector<Picture> scenes;
    VehicleDcb* gun = ArmedGame::Find(HEAVY_GUN);
    // Changes the weapon in hand for one picture.
    auto drawWith = [&](auto change) {
        // The & belongs to the first name alone: weapon is the definition in use, own is a copy of
        // it. The change is made in the definition itself, so it has to be copied back after the
        // picture, and the right weapon must be in hand before the call.
        WeaponDef &weapon = *const_cast<WeaponDef*>(player_Weapon()), own = weapon;
        change(weapon);
        scenes.push_back(game.Draw());
        weapon = own;
    };
    game.StandBehind(gun);
    game.Press(ACTION_USE);
    game.Play(40);
    DCB* truck = dcb_FindBySsn(SSN_TRUCK);
    game.Move(truck, 50, 12);
    truck->team = 0;
    truck->item->attrib2 |= ITEM2_VEHICLE_BAY;
    blip_Update(dcb_HandleOf(truck), BLIP_OBJECT, MAP_COLOUR_NEUTRAL, 0, 0);
    VehicleHudInfo cockpit{.screen = truck->item->hud->diagram};
    // The corners go around the screen and not across it: the second value is -0x6000, -0xC000,
    // -0xC000, -0x6000, and the third is 0x18000 for the first two and 0x10000 for the others.
    for (int corner = 0; corner < 4; ++corner)
        cockpit.screen_corners[corner] = {FIXED_ONE, corner == 1 || corner == 2 ? -0xC000 : -0x6000,
                                          corner < 2 ? 0x18000 : 0x10000};
    gun->item->hud = &cockpit;
    drawWith([](WeaponDef& w) {
        w.flags2 |= WF2_SHOW_HUD_PIP;
        w.crosshair = hud_Textures.turret_pip;
    });
    // The cockpit is a local variable, so the gun must let go of it before the shot ends.
    gun->item->hud = nullptr;
    game.Press(ACTION_USE);
    game.Play(80);

    game.Fetch(LAUNCHER, "WPN_LAUNCHER");
    game.Place(-150, -95, 37, 12);
    game.Play(20);
    StageWaypoint(Beside(game, 120, 40));
    drawWith([](WeaponDef& w) { w.flags1 |= WF_LOLLYPOP; });
    MapViewRequest map{LAYER_MASK | LAYER_ROUND | LAYER_SQUARE | LAYER_WAYPOINT_BY_HEIGHT | LAYER_WAYPOINT_LEVEL,
                       game.player->pose.position,
                       game.player->pose.position,
                       {60, 60, 260, 260}};
    // The map is drawn in a scene of its own and read back into the picture that drawWith has just
    // added, so it makes no new cell.
    Ghw::BeginScene();
    hud_DrawMap(&map);
    Ghw::EndScene();
    Ghw::ReadBackBuffer(nullptr, scenes.back().pixels.data(), static_cast<int>(scenes.back().pixels.size()), 1);

    game.StandBehind(gun);
    game.Aim("WPN_M4AUTO");
    // The gun gets a group that nothing else uses, and it is entered in the set of that number so
    // that both sides agree.
    gun->group = static_cast<uint8_t>(mission_ObjectSets.FirstFree());
    mission_ObjectSets.Add(gun->group, gun);
    // Driver and vehicle point to each other. Both ends are set for this one picture and cleared
    // together after it.
    gun->driver = game.player;
    game.player->mounted_on = gun;
    drawWith([](WeaponDef& w) {
        w.flags1 |= WF_SHOW_COMMANDER;
        w.commanders = hud_Textures.rocket_pip;
    });
    gun->driver = nullptr;
    game.player->mounted_on = nullptr;

    StagePlayers(game);
    StagedNetworkGame network(GAMETYPE_TDM);
    client_State.spectator = true;
    client_State.spectator_notice = 200;
    spectator_State = {.mode = SPECTATE_FOLLOW, .target = dcb_FindBySsn(SSN_FRIEND)};
    scenes.push_back(game.Draw());
    // This state is global and would otherwise carry over into the next shot.
    client_State.spectator = false;
    spectator_State = {};
    return Sheet(scenes, 2);
}

SHOT(hud_debug_pages) {
    // Declared before the game, the recorder is still there when the game is destroyed.
    SoundRecorder recorder;
    PlayedGame game("island.bms", 800, 600);
    OnThePath(game);
    std::vector<Picture> scenes;
    for (const char* line : {"debug_page 1", "debug_page 2", "debug_page 3", "debug_page 4", "debug_page 10",
                             "debug_page 13", "debug_page 14", "debug_page 15", "debug_page 16"}) {
        console_ExecuteLine(line);
        // Shots are fired for each page, so that one opened late has fresh events to show as well.
        FireBurst(game, 2);
        recorder.Play(game, 30);
        scenes.push_back(game.Draw());
    }
    // The page number outlives the game, so it is set back.
    dbginfo_ShowPage(0);
    return Sheet(scenes, 2);
}

// Takeovers; the spawn map and the class roster; a hill game from a driver's seat; goals and models.
SHOT(hud_staged) {
    PlayedGame game;
    OnThePath(game);
    std::vector<Picture> scenes;
    StagePlayers(game);
    StageTakeoverPoints(game);
    {
        StagedNetworkGame network(GAMETYPE_AAS);
        hud_SetOrdersLine(0, "Fire Team A: hold the square");
        hud_SetTargetInfo(dcb_FindBySsn(SSN_GUARD));
        player_Aim.lock_target = dcb_FindBySsn(SSN_GUARD);
        hud_TrackObject(dcb_FindBySsn(SSN_HOUSE));
        game.player->flags2 |= DCB2_ARMOR | DCB2_PARACHUTE;
        scenes.push_back(game.Draw());

        client_State.spawn_groups = {{.point = dcb_GetInsertionPoint(1), .waiting = 3, .wait = 7}};
        // The groups are filled in first; the map and the roster are then drawn without the rest
        // of the HUD.
        takeover_ResetStatus();
        Ghw::BeginScene();
        hud_DrawMapPanel({260, 64, 900, 704}, game.player->pose.position.x, game.player->pose.position.y, 1.1f);
        overlay_DrawClassRoster();
        Ghw::EndScene();
        // The reference is good until the list grows again, so it is used up before another scene
        // is added. The size has to be that of the other scenes for the sheet.
        Picture& panel = scenes.emplace_back(1024, 768);
        Ghw::ReadBackBuffer(nullptr, panel.pixels.data(), static_cast<int>(panel.pixels.size()), 1);
        blip_ClearAll();
    }
    {
        StagedNetworkGame network(GAMETYPE_TKOTH);
        VehicleDcb* truck = StageSeats(game);
        // The definition is copied before it is exchanged, as the variables of one declaration are
        // initialised in order. Changes go into the copy and other objects with the same
        // definition keep theirs. own must be put back before the block ends, since the copy goes
        // with it.
        ItemDef aircraft = *truck->item, *own = std::exchange(truck->item, &aircraft);
        aircraft.unit_type = 3;
        aircraft.attrib |= ITEM_EWEAP;
        aircraft.attrib2 |= ITEM2_IS_TURRET;
        // Pose and previous pose get the same value, so the truck hangs 40 units up without
        // seeming to have flown there.
        truck->pose =
            truck->previous = {truck->pose.position + FixedVec{0, 0, 40 * FIXED_ONE}, game.player->pose.yaw, 0x4000000};
        client_State.waits = {.start_countdown = 12, .breath = 30};
        hud_SetMessageLine("You have the controls");
        scenes.push_back(game.Draw());
        truck->item = own;
        game.player->mounted_on = nullptr;
        game.player->mount_kind = MOUNT_NONE;
        client_State.waits = {};
    }
    // The model names are read before hud_Init, so that it starts with them. They are emptied
    // again at the end because the layout is shared with later shots.
    ascii_ParseText("3DIHud hudvisor\n3DIPower1 hudcell", hud_ParseHudFxLine);
    hud_Init();
    wpn_SetAmmo(50, 3, game.player);
    std::ranges::copy(std::array<uint8_t, 3>{1, 2, 0}, mission_Header.win_text);
    // Bits 1 and 2 are active and bit 1 alone is met, so one goal is done and one is open.
    evt_Outcome = {.win_met = 0x2, .win_active = 0x6};
    game_Session.objectives = 255;
    scenes.push_back(game.Draw());
    hud_Layout.model_names[0] = hud_Layout.model_names[1] = "";
    return Sheet(scenes, 2);
}

// What a new pilot reads: the tip, and the key help, which names other keys than a walker's.
SHOT(hud_flying) {
    DrivenGame game(800, 600);
    // The help is first taken on foot. The same key after boarding gives the pilot's list to
    // compare it with.
    std::vector<Picture> scenes = {With(game, ACTION_KEY_HELP)};
    game.Board(game.Find(ITEM_HELICOPTER));
    game.Play(62);
    scenes.push_back(game.Draw());
    scenes.push_back(With(game, ACTION_KEY_HELP));
    return Sheet(scenes, 3);
}

SHOT(hud_server_pages) {
    PlayedGame game("island.bms", 800, 600);
    OnThePath(game);
    StagePlayers(game);
    StagedNetworkGame network(GAMETYPE_TDM);
    game_Info = {.valid = true, .server_name = "Tarnwatch One", .mission_name = "Tarn Island", .max_players = 16};
    game_Info.points = {0, 0, -5, 10, -2, -1, 2, 5, 0, 5, 20, 2, 0, 15, 1, 8, 5, 3, 3};
    game_Session.info_pages = true;
    std::vector<Picture> scenes;
    // The step comes after the picture, so the first scene is the page that was open at the start.
    for (int page = 0; page < SERVER_PAGES; ++page, overlay_PageStep(1)) scenes.push_back(game.Draw());
    // The server pages are turned off before the key help is opened.
    game_Session.info_pages = false;
    scenes.push_back(With(game, ACTION_KEY_HELP));
    return Sheet(scenes, 2);
}

SHOT(hud_results) {
    PlayedGame game("island.bms", 640, 480);
    game.Play(5);
    game.Draw();
    game_Session.game_over = true;
    // The brackets just inside the quotes delimit the raw string, so the name is <Vic> \o/. It
    // looks like a tag and has a backslash, yet must appear as it is written.
    client_State.game_over = {1, {12, 7}, {"Farrow", R"(<Vic> \o/)", "Holt"}, {12, 9, 4}};
    std::vector<Picture> scenes;
    // The result stays the same for the twelve types, so the pictures differ by what each type
    // shows of it. Four across makes three rows.
    for (GameType type : {GAMETYPE_DM, GAMETYPE_KOTH, GAMETYPE_FM, GAMETYPE_TDM, GAMETYPE_TKOTH, GAMETYPE_AD,
                          GAMETYPE_CTF, GAMETYPE_FB, GAMETYPE_AAS, GAMETYPE_CAC, GAMETYPE_SD, GAMETYPE_COOP}) {
        StagedNetworkGame network(type);
        scenes.push_back(game.Draw());
    }
    return Sheet(scenes, 4);
}
SHOT(hud_kill_list) {
    PlayedGame game("island.bms", 800, 600);
    OnThePath(game);
    // The rows below are spread over the player entries with a remainder, so the list must not be
    // empty.
    StagePlayers(game);
    game_Session.kill_list = true;
    std::vector<Picture> scenes;
    for (GameType type : {GAMETYPE_DM, GAMETYPE_TDM, GAMETYPE_TKOTH, GAMETYPE_CTF}) {
        StagedNetworkGame network(type);
        net_LoadNetIcons();
        ClientScoreboard& board = client_Players.scoreboard;
        // The board is replaced for each type, or the rows of the one before would still be in it.
        board = {.rows = {}, .teams = {{}, {31, 0, 40}, {18, 0, 50}}, .players = 19, .spectators = 1};
        // Scores fall from 18 to 1, and the number after them is twice as high. Every fifth row,
        // from Player 1 on, has a squad tag. With the spectator added below there are 19 rows, the
        // number given as players.
        for (int n = 0; n < 18; ++n)
            board.rows.push_back({"Player " + std::to_string(n + 1), n % 5 ? "" : "TW", 18 - n, 2 * (18 - n), DCB_NONE,
                                  n % static_cast<int>(client_Players.entries.size())});
        board.rows.push_back({R"(<Vic> \o/)", "", 0, 0, DCB_NONE, 1, /*spectator=*/true});
        scenes.push_back(game.Draw());
    }
    return Sheet(scenes, 2);
}
