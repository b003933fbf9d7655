// The debug pages. A new one is a function that prints its lines, and a row of PAGES.
#include "audio/mixer/mixer.h"
#include "audio/mixer/reverb.h"
#include "audio/music/music.h"
#include "audio/music/script/debugger.h"
#include "combat/weapons/classes/charattr.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/resource/object.h"
#include "gfx/pools.h"
#include "gfx/system/gsys.h"
#include "hud/debug/lines.h"
#include "hud/debug/panel.h"
#include "hud/debug/scriptpages.h"
#include "missions/events.h"
#include "missions/wac/program.h"
#include "render/models/graphics.h"
#include "render/queue/queue.h"
#include "vehicles/ai/states/states.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/terrain/data/polydata.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"

namespace {

constexpr uint32_t NOT_CHOSEN = 0xFF60FF60;

int Whole(Fixed value) { return value / FIXED_ONE; }
int Percent(Fixed part) { return part * 100 / FIXED_ONE; }

// The numbers of the mission's events that have fired.
std::string FiredEvents() {
    std::string fired;
    for (int i = 0; i < std::ssize(evt_Block.events); ++i)
        if (evt_GetEventFired(i)) fired += (fired.empty() ? "" : " ") + std::to_string(i);
    return fired;
}

void EnvironmentPage() {
    const EnvState& e = envState;
    const MissionZone* location = mission_FindZone(ZONE_LOCATION, player_Local->pose.position);
    const DCB* building = player_Local->rooms[0] ? dcb_RoomBuilding(player_Local->rooms[0]) : nullptr;
    PageLines page("Script & Env Values");
    page.Text("Env", mission_Header.environment);
    page.Text("Trn", mission_Header.terrain);
    page.Number("Loc", location ? location->value1 : 0);
    page.Number("Reverb", aud_GetReverbPreset());
    page.Text("Blink", building && building->item ? building->item->name : "outside");
    page.Number("Fogtype", e.fogType);
    page.Number("Fogdist", Whole(e.FogDist.current), "m");
    page.Number("ColorFade", wac_Values.colour_ticks / TICKS_PER_SECOND, " seconds");
    page.Number("SunFade", Whole(e.SunFade.current), "%");
    page.Number("MoonLight", e.night);
    page.Colour("Fog", e.Fog.current);
    page.Colour("SkyFog", e.SkyFog.current);
    page.Colour("Cloud", e.Cloud.current);
    page.Number("FOV", Whole(e.FOV.current), " degrees");
    page.Colour("Sun", e.Sun.current);
    page.Colour("Lightning", e.lightningColour);
    page.Colour("Sky", e.Sky.current);
    page.Colour("Ground", e.Ground.current);
    page.Colour("Ceiling", e.Ceiling.current);
    page.Colour("Floor", e.Floor.current);
    page.Number("SkyHeight", Whole(e.SkyHeight.current), "m");
    page.Number("SkySpeed", Whole(e.SkySpeed.current), "m");
    page.Colour("OutDoor", e.OutDoor);
    page.Colour("InDoor", e.InDoor);
    page.Colour("Gain", e.Gain.current);
    page.Colour("Iris", e.Iris.current);
    page.Number("Rain", Percent(e.Rain.current), "%");
    page.Number("Overcast", Percent(e.Overcast.current), "%");
    page.Number("Complexity", RenderQueue::GetStat(/*primitives*/ 1));
    int vertexBytes, indexBytes;
    modelgpm_GetGeometryBytes(&vertexBytes, &indexBytes);
    page.Number("Models", (vertexBytes + indexBytes) / 1024, " kB");
    page.Number("DCB", dcb_GetCount(POOL_PEOPLE) + dcb_GetCount(POOL_MOVING) + dcb_GetCount(POOL_STATIC));
    page.Number("Num Events", mission_Header.event_count);
    page.Text("Fired", FiredEvents());
}

Fixed DistanceFromPlayer(const DCB& object) { return math_Length(object.pose.position - player_Local->pose.position); }

void NearestAiPage() {
    const PersonDcb* nearest = nullptr;
    for (const PersonDcb& person : dcb_People())
        if (person.item && person.ai && !(person.flags & DCB_PLAYER))
            if (!nearest || DistanceFromPlayer(person) < DistanceFromPlayer(*nearest)) nearest = &person;
    PageLines page("Nearest AI Info");
    if (!nearest) return;
    const MissionAiRecord& ai = *nearest->ai;
    page.Text("Def", nearest->item->name);
    page.Text("Graphic", nearest->item->model_names[0]);
    page.Text("Adm", nearest->item->animation_map);
    page.Number("SSN", nearest->ssn);
    page.Number("TargetSSN", ai.target ? ai.target->ssn : 0);
    page.Text("Anim", anim_GetStateName(nearest->body_state));
    page.Text("Face", nearest->item->face);
    page.Number("EMax", Whole(ai.max_engage));
    page.Number("AtMax", Whole(ai.max_attack));
    page.Number("EMin", Whole(ai.min_engage));
    page.Number("Guard", (nearest->flags & DCB_MOUNTED) != 0);
    page.Number("Blind", (ai.flags & AI_BLIND) != 0);
    page.Number("Coward", (ai.flags & AI_COWARD) != 0);
    page.Number("Flying", (nearest->flags & DCB_AIRBORNE) != 0);
    page.Number("WPList", ai.route);
    page.Number("SubWP", ai.route_point);
    page.Number("Group", nearest->mission_group);
    page.Number("Team", nearest->team);
    page.Number("HitPoints", nearest->health);
    page.Number("AI Mode", ai.alert);
    page.Number("FireTimer", ai.fire_timer);
    page.Number("Distance", Whole(DistanceFromPlayer(*nearest)));
    page.Number("Accuracy1s", ai.hit_chance);
    page.Number("Accuracy", ai.second_hit_chance);
    page.Number("Hold", (nearest->flags2 & DCB2_HOLD) != 0);
}

void NearestVehiclePage() {
    const VehicleDcb* nearest = nullptr;
    for (const VehicleDcb& vehicle : dcb_Moving()) {
        if (!vehicle.vehicle_ai || player_Local->mounted_on == &vehicle) continue;
        if (!nearest || DistanceFromPlayer(vehicle) < DistanceFromPlayer(*nearest)) nearest = &vehicle;
    }
    PageLines page("Nearest Vehicle");
    char lines[AI_DEBUG_LINES][AI_DEBUG_LINE];
    int count = nearest ? ai_DebugText(nearest, lines) : 0;
    for (int i = 0; i < count; ++i) page.Line(lines[i]);
}

std::string LanePeaks(int first, int end) {
    std::string text;
    for (int lane = first; lane < end; ++lane)
        text += text_Format(lane == first ? "%03i" : " %03i", mix_GetLanePeak(lane) / 256);
    return text;
}

// As "reverb.def" has it, but with all gains on one line: A, their extensions, B and C.
void PrintReverb(PageLines* page) {
    ReverbPreset r = mix_GetActiveReverb();
    auto pair = [](const uint16_t(&gains)[2]) { return text_Format(" %03i %03i", gains[0] / 257, gains[1] / 257); };
    page->Line(text_Format("Reverb %i", aud_GetReverbPreset()));
    page->Line(pair(r.gains_a) + pair(r.extensions) + pair(r.gains_b) + pair(r.gains_c) +
               text_Format(", delays %i and %i frames", -r.delay_a, -r.delay_b));
}

// The segment that is being read, and where the script stands that chose it: the last line that ran, among others.
void PrintMusic(PageLines* page) {
    constexpr int LINES_ABOVE = 5, COLUMNS = 3, COLUMN = 150;
    page->Line("Music");
    page->Text("Segment", Music_IsSilent() ? "none" : std::to_string(Music_GetSegment()) + " " + Music_GetTitle());
    page->Number("Echo", Music_GetEcho());
    const MusicDebugView& script = Music_GetDebugView();
    if (script.source.empty()) return page->Line("SBF not loaded");
    for (int i = 0; i < std::ssize(script.variables); ++i) {
        if (i % COLUMNS == 0) page->Line("");
        page->Beside(PageLines::LEFT + i % COLUMNS * COLUMN, "  " + text_Printable(script.variables[i]));
    }
    if (script.listing.empty()) return page->Line("Cannot load " + text_Printable(script.source));
    for (int i = std::max(script.line - 1 - LINES_ABOVE, 0); i < std::ssize(script.listing); ++i)
        page->Line("  " + text_Printable(script.listing[i]), i + 1 == script.line ? DEBUG_LINE : NOT_CHOSEN);
}

void SoundPage() {
    constexpr int SPEAKER_LANES = 8;
    PageLines page("");
    page.Line(text_Format("Speaker Mode: %i", cfg_Settings.audio_channels));
    page.Line(text_Format("Quality: %i", cfg_Settings.audio_rate));
    page.Line(text_Format("VON: %i", mix_GetVoiceLevel()));
    page.Line("Speakers");
    page.Line(LanePeaks(0, SPEAKER_LANES));
    page.Line("Effects");
    page.Line(LanePeaks(SPEAKER_LANES, PEAK_LANES));
    PrintReverb(&page);
    PrintMusic(&page);
}

// What the last frame showed, and what lies in memory for it.
void PicturePage() {
    PageLines page("Picture");
    page.Number("Ground tiles", polytrn_View.tiles);
    page.Number("Ground triangles", polytrn_View.triangles);
    ParticleTotals particles = ptl_CountParticles();
    ParticleDrawCounts drawn = ptl_TakeDrawCounts();
    page.Number("Effects", ptl_CountEffects());
    page.Number("Emitters", particles.systems);
    page.Number("Particles", particles.particles);
    page.Number("Particles at their peak", particles.most);
    page.Number("Particles drawn", drawn.quads);
    page.Number("Particle batches", drawn.calls);
    int draws, vertices, triangles;
    gsys_GetLastDrawStats(&draws, &vertices, &triangles);
    page.Text("Trails, rain and glows", text_Format("%d triangles in %d batches", triangles, draws));
    page.Text("Models", text_Format("%d triangles in %d batches", RenderQueue::GetStat(1), RenderQueue::GetStat(2)));

    using enum Ghw::GhwStat;
    auto mb = [](int stat) { return static_cast<double>(Ghw::GetStat(stat)) / (1 << 20); };
    page.Text("Textures", text_Format("%d, %.1f MB", Ghw::CountObjects(KIND_TEXTURE), mb(STAT_TEXTURES)));
    page.Text("Textures in the picture",
              text_Format("%.1f MB, %.1f MB unpacked", mb(STAT_FRAME_BYTES), mb(STAT_FRAME_BYTES32)));
    page.Text("Targets", text_Format("%d, %.1f MB", Ghw::CountObjects(KIND_TARGET), mb(STAT_TARGETS)));
    page.Text("Cubes", text_Format("%d, %.1f MB", Ghw::CountObjects(KIND_CUBE), mb(STAT_CUBES)));
    page.Text("Buffers",
              text_Format("%.1f MB vertices, %.1f MB indices", mb(STAT_VERTEX_BUFFERS), mb(STAT_INDEX_BUFFERS)));
    page.Text("Models' vertices", pool_Report(POOL_VERTICES));
    page.Text("Models' indices", pool_Report(POOL_INDICES));
    const TerrainChecks& ground = polytrn_Checks;
    page.Text("Ground's files", text_Format("%08X %08X %08X %08X %u", static_cast<uint32_t>(lod.checkValue),
                                            ground.details, ground.colours, ground.strip, ground.scale));
    GhwAdapterInfo machine;
    Ghw::GetAdapterInfo(&machine);
    page.Text("Machine", text_Format("%d MHz, %d MB, and %d MB of video memory", machine.cpuMHz, machine.memoryMB,
                                     machine.videoMemory >> 20));
}

struct PhysicsRow {
    const char* name;
    int32_t ItemDef::*value;
};
constexpr PhysicsRow PHYSICS[] = {
    {"top_heavy", &ItemDef::top_heavy},
    {"physics", &ItemDef::physics},
    {"slip_slope", &ItemDef::slip_slope},
    {"max_slope", &ItemDef::max_slope},
    {"turn_rate", &ItemDef::turn_rate},
    {"turn_rate2", &ItemDef::turn_rate2},
    {"acceleration", &ItemDef::acceleration},
    {"deceleration", &ItemDef::deceleration},
    {"slip_speed", &ItemDef::slip_speed},
    {"player_speed", &ItemDef::player_speed},
    {"water_speed", &ItemDef::water_speed},
    {"climb_speed", &ItemDef::climb_speed},
    {"spring", &ItemDef::spring},
    {"spring_comp", &ItemDef::spring_comp},
    {"shock", &ItemDef::shock},
    {"mass", &ItemDef::mass},
    {"weathervane", &ItemDef::weathervane},
    {"torque", &ItemDef::torque},
    {"turnroll", &ItemDef::turnroll},
    {"speedpitch", &ItemDef::speedpitch},
    {"lean", &ItemDef::lean},
    {"lean_velocity", &ItemDef::lean_velocity},
    {"pitch", &ItemDef::pitch},
    {"pitch_velocity", &ItemDef::pitch_velocity},
    {"bob", &ItemDef::bob},
    {"tire_slip", &ItemDef::tire_slip},
    {"hand_brake", &ItemDef::hand_brake},
    {"flip", &ItemDef::flip},
};

// For tuning: "debug_page N LINE STEP" adds the step to one of the values, for all vehicles of the kind.
void VehiclePage() {
    PageLines page("");
    DCB* vehicle = player_Local->mounted_on;
    if (!vehicle || !vehicle->item) return;
    page.Number("Current Speed", vehicle->drive_speed);
    page.Number("Desired Speed", vehicle->vehicle_ai ? vehicle->vehicle_ai->speed : 0);
    DebugChoice choice = dbginfo_TakeChoice();
    for (int i = 0; i < std::ssize(PHYSICS); ++i) {
        int32_t& value = vehicle->item->*PHYSICS[i].value;
        bool chosen = i + 1 == choice.line;
        if (chosen) value += choice.step;
        page.Line(text_Format(chosen ? "  %s: %d <" : "  %s: %d", PHYSICS[i].name, value),
                  chosen ? DEBUG_LINE : NOT_CHOSEN);
    }
}

constexpr DebugPage PAGES[] = {
    {"character", charattr_DebugPage},
    {"environment", EnvironmentPage},
    {"nearest AI", NearestAiPage},
    {"sound", SoundPage},
    {"script triggers", wac_TriggersPage},
    {"script actions", wac_ActionsPage},
    {"script debug commands", wac_DebugCommandsPage},
    {"script IFs", wac_IfsPage},
    {"script groups", wac_GroupsPage},
    {"script", wac_ScriptPage},
    {"vehicle", VehiclePage},
    {"nearest vehicle", NearestVehiclePage},
    {"network", dbginfo_NetworkPage},
    {"picture", PicturePage},
    {"gun", dbginfo_GunPage},
    {"statistics", dbginfo_StatisticsPage},
};

}   // namespace

std::span<const DebugPage> dbginfo_Pages() { return PAGES; }
