// Every starter effect at three ages, each picture framed by what the effect grows to.
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/gsys.h"
#include "gfx/text/gamefonts.h"
#include "render/frame/frame.h"
#include "render/screen/screen.h"
#include "scenes.h"
#include "world/sim/view/frustum.h"

namespace {

constexpr int CELL = 128, AGES = 3, ACROSS = 4, DOWN = 9;
constexpr FixedVec STAGE{0, 0, 100 * FIXED_ONE};

// Those that emit only when asked are asked in every tick.
void Run(const std::string& name, int ticks) {
    ptl_RemoveAllEffects();
    bool manual = name.starts_with("Effect_Rw");
    EffectHandle effect = test_Spawn(name.c_str(), STAGE, manual ? uint32_t{SPAWN_MANUAL} : 0);
    for (int i = 0; i < ticks; ++i) {
        if (manual) ptl_EmitAt(effect, STAGE);
        test_TickParticles(1);
    }
}

int TicksOfLife(const std::string& name) {
    Run(name, 1);
    int ticks = 1;
    for (; ptl_CountEffects() && ticks < 250; ++ticks) test_TickParticles(1);
    return ticks;
}

ParticleBounds Extent() {
    ParticleBounds all;
    all.Add(math_FixedToFloatVec(STAGE));
    for (const ParticleEffect* effect : ptl_Manager->LiveEffects())
        for (const auto& system : effect->systems)
            for (const Particle& p : system->Particles()) {
                float half = ptl_GetAppearance(p, system->Params().graphics[p.graphic], 0).size / 2;
                for (float side : {-half, half}) all.Add(p.position + Vec3{side, side, side});
            }
    return all;
}

Picture DrawCell(const ParticleBounds& frame, const char* label) {
    FixedPose pose{math_FloatToFixedVec(frame.Centre()), 0, -ANGLE_QUARTER / 6, 0};
    pose.position = math_PointAhead(pose, -math_ToFixed(std::max(frame.Radius() * 1.9f, 0.7f)));
    geo_BuildFrustum(&render_Camera, {pose, AGES * CELL, CELL, 0, 0, AGES * CELL - 1, CELL - 1, 95 * FIXED_ONE});
    Ghw::BeginScene();
    render_SendCamera(1);
    Ghw::SetClearColor(0x506878);
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    Ghw::ResetStateCache();
    ptl_DrawPass(PTL_PASS_ALL);
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);
    scr_DrawTextPx(CELL + 2, 0, label, text_Fonts.plain, 0xffffffff, ALIGN_LEFT);
    Ghw::EndScene();
    Picture cell(CELL, CELL);
    GpuRect middle{CELL, 0, 2 * CELL, CELL};
    Ghw::ReadBackBuffer(&middle, cell.pixels.data(), CELL * CELL, 1);
    return cell;
}

Picture Sheet(size_t page) {
    PlayedGame game("island.bms", 640, 480, false, test_AllEffectsOn());
    if (!game.ok) return Picture(1, 1);
    game.SetHour(11);
    game.Draw();
    ptl_Manager->wind = {};
    ptl_Manager->has_water = false;
    Picture sheet(ACROSS * (AGES * CELL + 4), DOWN * (CELL + 2));
    const auto& effects = ptl_Manager->library.effects;
    for (int i = 0; i < ACROSS * DOWN; ++i) {
        size_t number = page * ACROSS * DOWN + static_cast<size_t>(i);
        if (number >= effects.size()) break;
        const std::string& name = effects[number]->GetId();
        int life = TicksOfLife(name), ages[AGES] = {std::max(life / 16, 2), life / 5, life / 2};
        Run(name, ages[1]);
        ParticleBounds frame = Extent();
        for (int age = 0; age < AGES; ++age) {
            Run(name, ages[age]);
            std::string label = age == 0 ? name.substr(name.find('_') + 1) : std::to_string(ages[age] * 16) + " ms";
            sheet_Put(&sheet, DrawCell(frame, label.c_str()), i % ACROSS * (AGES * CELL + 4) + age * CELL,
                      i / ACROSS * (CELL + 2));
        }
    }
    return sheet;
}

}   // namespace

SHOT(ptl_sheet_1) { return Sheet(0); }
SHOT(ptl_sheet_2) { return Sheet(1); }
SHOT(ptl_sheet_3) { return Sheet(2); }
