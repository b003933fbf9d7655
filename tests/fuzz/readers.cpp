// A new reader costs one row here. A row that changes one of the game's tables starts by emptying it.
#include "fuzz/readers.h"
#include "audio/banks/bank.h"
#include "audio/banks/sample.h"
#include "audio/game/profiles.h"
#include "audio/mixer/reverb.h"
#include "audio/music/blocks.h"
#include "audio/music/script/context.h"
#include "audio/music/script/debugger.h"
#include "audio/music/script/script.h"
#include "audio/music/stream.h"
#include "cine/event.h"
#include "cine/file.h"
#include "cine/player.h"
#include "combat/rules/score/gameinfo.h"
#include "combat/rules/score/scoretable.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/powerups/powerup.h"
#include "core/chunkfile.h"
#include "core/files/bfc.h"
#include "core/files/files.h"
#include "core/markup.h"
#include "core/text/ascii.h"
#include "core/text/cfg.h"
#include "core/text/keyvalue.h"
#include "core/text/textres.h"
#include "fuzz/seeds.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "game/settings/expansions.h"
#include "game/settings/hostfile.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "gfx/effects/fxsource.h"
#include "gfx/image/image.h"
#include "gfx/text/fontpages.h"
#include "hud/hud.h"
#include "hud/layout.h"
#include "input/recording.h"
#include "lobby/lobby.h"
#include "menu/cache/formats.h"
#include "menu/screens/multiplayer/joinlink.h"
#include "missions/campaign.h"
#include "missions/events/airlift.h"
#include "missions/events/dialogue.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include "missions/missiontable.h"
#include "net/codecs/tickets.h"
#include "net/session/manager.h"
#include "platform/files/keystore.h"
#include "platform/gpu/gpu_pixels.h"
#include "render/faces/grm.h"
#include "server/admin/bans.h"
#include "server/admin/console/accounts.h"
#include "server/admin/wordfilter.h"
#include "support/support.h"
#include "vehicles/ai/profile.h"
#include "vexa/data/vars.h"
#include "vexa/service/statement.h"
#include "vexa/text/scramble.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/models/files/bones.h"
#include "world/models/files/read3di.h"
#include "world/objects/avatars.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/itemfile.h"
#include "world/terrain/data/description.h"
#include "world/terrain/data/polydata.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/rig.h"
#include <filesystem>

using In = const FuzzInput&;

template <int (*IMPORT)(GImageRecord*, std::string_view)> static bool Picture(In in) {
    GImageRecord image;
    return IMPORT(&image, in.file) == 0;
}

static bool Archive(In in) {
    if (!pff_OpenCurrent(in.file)) return false;
    Bytes entry;
    file_ReadAll("a.txt", &entry);
    pff_CloseCurrent();
    return true;
}

static bool Packed(In in) {
    Bytes bytes = in.bytes;
    return bfc_Unpack(&bytes);
}

static bool StringTable(In in) {
    TextResource* table = txt_LoadResource(in.file);
    if (table) txt_FreeResource(table);
    return table;
}

static bool KeyValues(In in) {
    KvRecord records[8];
    KvList list{0, std::size(records), records};
    return kv_Parse(in.Text(), &list) == 0;
}

static bool Markup(In in) {
    MarkupTree tree;
    return mnu_ParseMarkup(in.bytes, &tree) == 0;
}

static bool Sections(In in) {
    CfgRecord record;
    return cfg_Load(in.file, &record);
}

// The store lies in the folder of the user's settings, which the current one stands for.
static bool KeyStore(In in) {
    const char* variable = std::getenv("XDG_CONFIG_HOME");
    const std::string before = variable ? variable : "";   // empty counts as not set
    setenv("XDG_CONFIG_HOME", std::filesystem::current_path().c_str(), /*replace=*/1);
    fuzz_WriteFile(store_Folder() + "/registry.txt", in.bytes);
    std::string value;
    bool found = store_Read("HKEY_CURRENT_USER\\Software", "name", &value);
    setenv("XDG_CONFIG_HOME", before.c_str(), /*replace=*/1);
    return found;
}

static bool CommandLine(In in) {
    std::vector<std::string> arguments;
    for (ByteReader words(in.bytes); words.Left() > 0 && !words.Failed();) arguments.push_back(words.TextZ());
    Switches switches;
    switches_Read(arguments, &switches);
    return switches.windowed;
}

static bool Settings(In in) {
    GameSettings settings;
    std::string problem;
    return cfg_ReadSettings(in.Text(), &settings, &problem);
}

static bool OperatorsFile(In in) {
    HostFile file;
    std::string problem;
    return host_ReadFile(in.file, &file, &problem);
}

static bool Expansions(In in) {
    std::filesystem::create_directories("expansion/a");
    fuzz_WriteFile("expansion/a/a.pff", {});
    fuzz_WriteFile("expansion/a/info.txt", in.bytes);
    return exp_List().at(0).name == "An expansion";
}

template <typename Record, auto READ> static bool Profiles(In in) {
    std::array<Record, PROFILES> records;
    return READ(in.bytes, &records);
}

static bool KeyList(In) {
    inp_ResetActions();
    return true;
}

static bool Recording(In in) {
    rec_StartPlayback(in.file);
    bool playing = rec_IsPlaying();
    while (rec_NextDue(INT32_MAX)) continue;
    rec_Close();
    return playing;
}

static bool PalettePicture(In in) {
    GImageRecord8 image;
    GImageRecord info;
    ReadPCXInfoFromDisk(&info, in.file);
    return ImportPCXFromDisk(&image, in.file) == 0;
}

static bool DiskTga(In in) {
    GImageRecord image;
    int bits = 0;
    return ReadTGAFile(&image, in.file, &bits) == 0;
}

static bool Font(In in) {
    FontPages font;
    return font_ReadFNT0(in.bytes, &font);
}

static bool Effect(In in) {
    auto include = [](std::string_view name, std::string* text) {
        if (name != "_scene.fx" && name != "_model.fx") return false;
        Bytes bytes = test_ReadSource("effects/" + std::string(name));
        text->assign(bytes.begin(), bytes.end());
        return true;
    };
    FxSource source;
    std::string error;
    return fx_ParseSource(in.Text(), {"BLEND_NONE"}, include, &source, &error);
}

static bool Model(In in) {
    GpmModel model;
    return modelgpm_Read3DI(in.file, &model);
}

static bool Animation(In in) {
    BoneAnimation animation;
    if (!bonefile_Read(in.bytes, &animation)) return false;
    BonePlayer player;
    bone_StartAnimation(&player, &player.current, &animation, PLAY_DEFAULTS, 0.5f);
    Mat4 pose[MOST_BONES];
    bone_EvaluatePose(player, pose);
    bone_SampleMotion(player);
    return true;
}

static bool AnimationMap(In in) {
    animmap_Init();
    AnimChannel* channel = nullptr;
    animmap_LoadMap(in.file, 0, &channel);
    bool loaded = channel;
    animmap_Shutdown();
    return loaded;
}

static bool Face(In in) {
    GrmMesh mesh{};
    bool loaded = grm_Load(&mesh, in.file) == 0;
    grm_Free(&mesh);
    return loaded;
}

static bool Items(In in) {
    itm_Reset();
    itm_ParseText(in.Text(), in.file);
    bool any = itm_Get(1);
    itm_Reset();
    return any;
}

static bool Avatars(In in) {
    AvatarTable().Parse(in.Text(), in.file);
    return true;
}

static bool Ammunition(In in) {
    ammo_ParseText(in.Text(), in.file);
    bool any = ammo_GetCount() > 1;
    ammo_FreeAll();
    return any;
}

static bool VehicleProfile(In in) {
    AiProfile profile;
    ai_ParseProfile(&profile, in.Text(), in.file);
    return profile.type != PROFILE_NONE;
}

static bool HudLayoutFile(In in) {
    hud_Layout = {};
    ascii_ParseText(in.Text(), hud_ParseHudFxLine);
    ascii_ParseText(in.Text(), hud_ParseLayoutLine);
    return hud_Layout.text_colour != 0;
}

static bool Weapons(In in) {
    ammo_LoadFile("ammo.def");
    wpn_ResetTable();
    wpn_ParseText(in.Text());
    bool any = wpn_GetDef(1);
    wpn_ResetTable();
    ammo_FreeAll();
    return any;
}

static bool Powerups(In in) {
    bool loaded = powerup_LoadFile(in.file) == 0;
    powerup_FreeAll();
    return loaded;
}

static bool Particles(In in) {
    test_AddParticles(std::string(in.Text()));
    for (const auto& def : ptl_Manager->library.effects) ptl_Manager->Spawn(*def, {}, {1, 0, 0}, /*automatic=*/true);
    test_TickParticles(4);
    ptl_Shutdown();
    return true;
}

static bool Sample(In in) {
    AudioSample* sample = aud_ReadSample(in.bytes);
    aud_FreeSample(sample);
    return sample;
}

static bool SoundBank(In in) {
    SndTrigBank bank{};
    bool opened = sndtrig_OpenBank(in.file, &bank);
    sndtrig_CloseBank(&bank);
    return opened;
}

static bool MusicBank(In in) {
    MusicStream stream;
    if (!stream_Open(&stream, in.file)) return false;
    stream_Select(&stream, 0);
    stream_QueueBlock(&stream);
    stream_Close(&stream);
    mix_StopMusic();
    return true;
}

static bool MusicScriptFile(In in) {
    bool started = Music_LoadScript(in.file) && Music_StartScript("music");
    for (int step = 0; step < 4; ++step) Music_RunScript();
    Music_PostEvent(MUSIC_EVENT_WON);
    Music_FreeScript();
    Music_FreeScriptFile();
    return started;
}

// Before every instruction the debugger reads the whole debug record of the script, so one step is enough.
static bool MusicDebugRecord(In in) {
    MusicDebugWindow window;
    bool started = Music_LoadScript(in.file) && Music_StartScript("music");
    for (int mode : {MUSIC_DEBUG_LIST, MUSIC_DEBUG_SCREEN}) {
        Music_OpenDebugger(nullptr, mode, &window);
        if (started) Music_DebugStep(Music_Context.position);
    }
    Music_CloseDebugger();
    Music_RunScript();
    Music_GetDebugView();
    Music_FreeScript();
    Music_FreeScriptFile();
    return started;
}

static bool Scores(In in) {
    ScoreTable table{};
    score_Read(&table, in.file);
    return true;
}

static bool GameInfoRecord(In in) {
    GameInfo info{};
    gameinfo_Parse(&info, in.bytes);
    return true;
}

static bool BinaryMission(In in) {
    MissionFile mission;
    return bms_Read(in.bytes, in.file, &mission);
}

static bool Dialogue(In in) {
    bool loaded = dlgmgr_Load(in.file) != 0;
    dlgmgr_Free();
    return loaded;
}

static bool SavedAirlift(In in) {
    ByteReader file(in.bytes);
    airlift_Restore(&file);
    airlift_Reset();
    return !file.Failed();
}

static bool MarkupMissionText(In in) {
    MarkupMission mission;
    return markup_Read(in.bytes, &mission) == 0;
}

static bool HighScores(In) {
    mlist_Scan();
    bool listed = !mission_Table.empty();
    mission_Table.clear();
    return listed;
}

static bool CampaignWins(In) {
    campaign_Load();
    return campaign_IsWon(0, "tarn1.bms");
}

static bool MarkupMissionHead(In in) {
    MissionHeader header;
    return missionxml_ReadHeader(in.file, /*fromDisk=*/true, &header) == 0;
}

static bool BinaryMissionHead(In in) {
    MissionListEntry entry;
    return mission_ReadListEntryDisk(in.file, &entry);
}

static bool TerrainData(In in) {
    polytrn.heights.resize(GROUND_SIDE * GROUND_SIDE);
    bool loaded = lod_LoadPolyData(in.file) && lod.levels[0].tileSize > 0;
    lod_FreeStream();
    return loaded;
}

static bool Surfaces(In in) {
    polytrn_LoadSurfaceDefinitions(in.file);
    return true;
}

static bool SavedEnvironment(In in) {
    const EnvState before = envState;
    ByteReader save(in.bytes);
    bool restored = env_RestoreState(&save);
    envState = before;
    return restored;
}

static bool SavedHud(In in) {
    ByteReader save(in.bytes);
    const HudSaveEntry entry{save.U32(), save.U32(), save.U32()};
    return hud_LoadSaveBlock(&save, entry);
}

static bool SavedMusic(In in) {
    bool restored = Music_LoadScript("GAMEMUS.BIN") && Music_StartScript("music") && Music_RestoreState(in.bytes);
    Music_RunScript();
    Music_FreeScript();
    Music_FreeScriptFile();
    return restored;
}

static bool Variables(In in) {
    VexaVarManager().UnpackPairs(in.bytes, /*group=*/0);
    return VexaVarManager().Unpack(in.bytes) == 0;
}

static bool ScrambledText(In in) {
    const std::string text(in.Text());
    std::string first, second;
    Bytes data;
    VexaScramble::DecodeText(text, &data, /*keys=*/{});
    VexaScramble::DecodeText1(text, &data, "one");
    return VexaScramble::DecodePair(text, &first, &second, "one:two") == 0;
}

static bool Ticket(In in) {
    std::string ticket;
    return net_DecodeJoinTicket(in.bytes, {}, "PUBJOINTICKET", &ticket, /*most=*/512) == 0;
}

static bool AdminConfig(In in) {
    AdminAccounts read;
    ascii_ParseText(in.Text(), [&](const AsciiLine* line, int n) { return admin_ParseConfigLine(line, n, &read); });
    return read.MayConnect(10) && read.Find("anna", "word");
}

static bool Statement(In in) { return VexaStatement().Decode(in.bytes) == 0; }

// Plays it, too, and writes what it holds.
static bool Cinematic(In in) {
    constexpr int TICKS = 1200;
    cine_Stop();
    bool loaded = cine_Load(in.file);
    cine_Player.playing = true;
    for (int i = 0; i < TICKS; ++i) cine_AdvanceTick();
    std::string blocks;
    for (const CineEvent* e = cine_Player.head; e; e = e->next) e->WriteBlock(&blocks);
    cine_Stop();
    cine_File = {};
    return loaded;
}

// --- What a server's operator writes

static bool Filter(In in) {
    WordFilter filter;
    if (!filter.Load(in.file)) return false;
    WordCounts counts;
    filter.Check(in.Text(), &counts);
    return filter.CountPatterns() > 0;
}

static bool BannedAddresses(In in) {
    fuzz_WriteFile("banned.txt", in.bytes);
    server_LoadIpBans();
    return server_IsNameBanned("Eve");
}

static bool BannedAccounts(In in) {
    fuzz_WriteFile("banlist.txt", in.bytes);
    NetGameType type = std::exchange(net_Manager.game_type, NET_ONLINE);
    bool host = std::exchange(game_Role.host, true);
    banlist_Reload();
    bool known = banlist_Find("pc1");
    banlist_FreeAll();
    net_Manager.game_type = type;
    game_Role.host = host;
    return known;
}

static constexpr FuzzRow ROWS[] = {
    // Files of the base
    {"archive", "*.pff", Archive, seed_Archive},
    {"packed", "", Packed, [] { return bfc_Pack(Bytes(500, 'a')); }},
    {"chunks", "*.3di", [](In in) { return ChunkFile().Load(in.file) == 0; }},
    {"strings", "gametext.bin", StringTable},
    {"keyvalues", "", KeyValues, seed_KeyValues},
    {"markup", "*.npj", Markup},
    {"sections", "*.def", Sections, seed_CompiledSections},
    // The player's own
    {"commandline", "", CommandLine, seed_CommandLine},
    {"keystore", "", KeyStore, [] { return seed_Text("[HKEY_CURRENT_USER\\Software]\nname=a%20b\n"); }},
    {"settings", "game.cfg", Settings, [] { return seed_Text(cfg_WriteSettings({})); }},
    {"hostfile", "host.cfg", OperatorsFile, [] { return seed_Text("mission \"arena_dm\"\nstartdelay 1\n"); }},
    {"expansion", "", Expansions, [] { return seed_Text("An expansion\r\nWhat it is\n"); }},
    {"players", "", Profiles<PlayerProfile, profile_ReadPlayers>, [] { return profile_WritePlayers({}); }},
    {"loadouts", "", Profiles<LoadoutRecord, profile_ReadLoadouts>, [] { return profile_WriteLoadouts({}); }},
    {"keylist", "keylist.def", KeyList, seed_KeyList},
    {"recording", "*.rcf", Recording, seed_Recording},
    {"scores", "score.ini", Scores, seed_Scores},
    {"highscores", "hiscore.txt", HighScores, [] { return seed_Text("island.bms 1200\r\n"); }},
    {"campaign", "campaign.txt", CampaignWins, [] { return seed_Text("0 \"tarn1.bms\"\n"); }},
    {"wordfilter", "filter.txt", Filter},
    {"bannedaddresses", "", BannedAddresses, [] { return seed_Text("10.0.0.1 \"Eve\"\n"); }},
    {"bannedaccounts", "", BannedAccounts, [] { return seed_Text("VERSION 1\r\nBAN \"PC1\" \"Eve\"\r\n"); }},
    // A saved game, and blocks of it
    {"savedgame", "", fuzz_SavedGame, [] { return fuzz_SavedGameSeed(1); }, /*seconds=*/120},
    {"savedenvironment", "", SavedEnvironment, seed_SavedEnvironment},
    {"savedhud", "", SavedHud, [] { return Bytes{12, 0, 0, 0, 1, 0, 0, 0, 4, 0, 0, 0, 1, 0, 0, 0}; }},
    {"savedmusic", "", SavedMusic, seed_SavedMusic},
    {"savedvehicle", "", fuzz_SavedVehicle, seed_SavedVehicle, /*seconds=*/120},
    // Pictures
    {"pcx", "*.pcx", Picture<ImportPCXFromPff32>},
    {"tga", "*.tga", Picture<ImportTGAFromPff32>},
    {"palettepcx", "*.pcx", PalettePicture, seed_PalettePicture},
    {"disktga", "*.tga", DiskTga, [] { return seed_Picture(FILE_TGA); }},
    {"dds", "*.dds", Picture<DecompressDDSFromPff32>},
    {"png", "*.dds", Picture<DecompressDDSFromPff32>, [] { return seed_Picture(FILE_PNG); }},
    {"bmp", "*.dds", Picture<DecompressDDSFromPff32>, [] { return seed_Picture(FILE_BMP); }},
    {"texturetga", "*.dds", Picture<DecompressDDSFromPff32>, [] { return seed_Picture(FILE_TGA); }},
    {"texture", "*.dds", fuzz_Texture},
    {"texturemap", "*.map", fuzz_TextureMaps, fuzz_TextureMapsSeed},
    {"font", "*.fnt", Font},
    {"effect", "", Effect, [] { return test_ReadSource("effects/skin.fx"); }},
    // Menus
    {"menupage", "*.mnu", fuzz_MenuPage, fuzz_MenuPageSeed},
    {"menustyle", "", fuzz_MenuStyle, [] { return seed_Text("#if 1\nA one \\\n two // why\n#else\nA %B%\n#endif\n"); }},
    {"menutemplate", "", fuzz_MenuTemplate, fuzz_MenuTemplateSeed},
    {"onlinepage", "", fuzz_OnlinePage, fuzz_OnlinePageSeed},
    {"gamelist", "", fuzz_GameList, fuzz_GameListSeed},
    {"webanswer", "", fuzz_WebAnswer,
     [] { return seed_Text("HTTP/1.0 200 OK\r\nLocation: /b\r\nSet-Cookie: A=1; Path=/\r\n\r\n<INPUT VALUE=\"a\">"); }},
    {"cookies", "", fuzz_CookieFile, fuzz_CookieFileSeed},
    {"webcache", "", fuzz_CacheIndex, [] { return seed_Text("cache\\art.png 3\n"); }},
    {"menupng", "*.png", Picture<mnu_LoadPng>, [] { return seed_Picture(FILE_PNG); }},
    {"video", "header.ivf", fuzz_Video},
    // Models and definitions
    {"model", "*.3di", Model},
    {"animation", "*.bad", Animation},
    {"animationmap", "*.adm", AnimationMap},
    {"face", "*.grm", Face},
    {"items", "items.def", Items},
    {"avatars", "Avatars.def", Avatars},
    {"classes", "charattr.def", [](In) { return charattr_Load(); }},
    {"ammunition", "ammo.def", Ammunition},
    {"weapons", "weapon.def", Weapons},
    {"vehicleprofiles", "*.aip", VehicleProfile},
    {"hud", "hudpos.def", HudLayoutFile},
    {"powerups", "powerup.def", Powerups},
    {"particles", "*.ptl", Particles},
    // Sound
    {"sample", "*.wav", Sample},
    {"soundbank", "*.sbk", SoundBank},
    {"soundprofiles", "SndProf.def", [](In in) { return snd_LoadProfiles(in.file) == 0; }},
    {"musicbank", "*.sbf", MusicBank, seed_MusicBank},
    {"musicscript", "GAMEMUS.BIN", MusicScriptFile},
    {"musicdebugger", "*.bin", MusicDebugRecord, [] { return seed_Content("GAMEMUS.BIN"); }},
    {"reverb", "", [](In in) { return mix_ReadReverb(in.Text()).empty(); }, seed_Reverb},
    // Missions and their ground
    {"bms", "*.bms", BinaryMission},
    {"dialogue", "*.dbf", Dialogue},
    {"cinematic", "*.cin", Cinematic},
    {"savedairlift", "", SavedAirlift, [] { return Bytes(416, 1); }},
    {"npj", "*.npj", MarkupMissionText},
    {"npz", "", [](In in) { return !markup_Unpack(in.bytes).empty(); }, [] { return seed_PackedMission("<A></A>"); }},
    {"bmshead", "*.bms", BinaryMissionHead, [] { return seed_Content("island.bms"); }},
    {"npjhead", "*.npj", MarkupMissionHead, [] { return seed_Text("<MAP_TYPE>COOP</MAP_TYPE><MISSION_NAME>A<"); }},
    {"npzhead", "*.npz", MarkupMissionHead, [] { return seed_PackedMission("<A></A>"); }},
    {"terrain", "*.trn", [](In in) { return polytrn_LoadDescription(in.file, "tarn.env"); }},
    {"environment", "*.env", [](In in) { return polytrn_LoadDescription("tarn.trn", in.file); }},
    {"terraindata", "*.pdt", TerrainData},
    {"tiles", "*.til", [](In in) { return polytrn_LoadTileData(in.file); }},
    {"surfaces", "*.tsd", Surfaces},
    // From the network
    {"socket", "", fuzz_Conversation, [] { return Bytes(64); }},
    {"gateway", "", fuzz_GatewayReply,
     [] { return seed_Text("VAR LOBBYNAME \"Test lobby\"\r\nVAR UDPSKYHARBOR 127.0.0.1:9\r\n// end\r\n"); }},
    {"lobby", "", fuzz_LobbyStatements, fuzz_LobbyStatementsSeed, /*seconds=*/120},
    {"joinlink", "",
     [](const FuzzInput& input) {
         LobbyLink link;
         return mainmenu_ParseJoinLink(input.Text(), &link) != LINK_FAULTY;
     },
     [] { return seed_Text("[NK=10.0.0.1:1&APPID=9&LAN=1&LANADDR=10.0.0.2:2&JUNCTION=10.0.0.3:3&JCODE=7]"); }},
    {"statement", "", Statement, seed_Statement},
    {"variables", "", Variables, [] { return Bytes{'a', 0, 1, 0, 0, 0, 'b', 0, 0}; }},
    {"scrambled", "", ScrambledText, [] { return seed_Text(VexaScramble::EncodePair("name", "word", "one:two")); }},
    {"ticket", "", Ticket,
     [] { return seed_Text("PUBJOINTICKET" + ('\0' + net_EncodeJoinTicket("Vic", /*key=*/0)) + '\0'); }},
    {"tilepiece", "", [](In in) { return polytrn_ReadTileDataPiece(in.bytes); }, seed_TilePiece},
    {"gameinfo", "", GameInfoRecord, [] { return Bytes(200, 1); }},
    {"vehiclestate", "", fuzz_VehicleState, [] { return Bytes(21, 1); }, /*seconds=*/120},
    {"requests", "", fuzz_Requests, [] { return fuzz_HandlerSeed(0); }, /*seconds=*/120, fuzz_HandlerPiece},
    {"messages", "", fuzz_Messages, [] { return fuzz_HandlerSeed(0); }, /*seconds=*/120, fuzz_HandlerPiece},
    {"worldtables", "", fuzz_WorldTables, fuzz_WorldTablesSeed, /*seconds=*/120},
    {"admincfg", "", AdminConfig, [] { return seed_Text("ip_restrict = 10.*\nanna word 7F\n"); }},
    {"adminconsole", "", fuzz_AdminCommands, fuzz_AdminCommandsSeed, /*seconds=*/120},
    {"adminframes", "", fuzz_AdminFrames, fuzz_AdminFramesSeed},
    {"scriptfile", "*.wac", fuzz_ScriptFile},
    {"scripts", "", fuzz_Scripts, [] { return fuzz_ScriptsSeed(0); }, /*seconds=*/120, fuzz_ScriptsPiece},
    // All of it together
    {"mission", "", fuzz_PlaySpoiltMission, fuzz_SpoiltMissionSeed, /*seconds=*/120},
};

std::span<const FuzzRow> fuzz_Rows() { return ROWS; }
