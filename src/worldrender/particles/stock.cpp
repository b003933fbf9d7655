#include "worldrender/particles/stock.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "worldrender/particles/manager.h"

StockEffects ptl_Stock;

struct StockRow {
    const char* name;
    int StockEffects::*number;
};

// In this order they get the numbers 1 to 78, which peers exchange.
#define ROW(field)                                                                                                     \
    StockRow { "Effect_" #field, &StockEffects::field }
static constexpr StockRow REQUIRED[] = {ROW(AirExp),
                                        ROW(BigSplash),
                                        ROW(BullVDirt),
                                        ROW(BullVFlesh),
                                        ROW(BullVGrass),
                                        ROW(BullVMetal),
                                        ROW(BullVMud),
                                        ROW(BullVSand),
                                        ROW(BullVSnow),
                                        ROW(BullVStone),
                                        ROW(DirtExp),
                                        ROW(pover_bana),
                                        ROW(pover_cact),
                                        ROW(pover_cbls),
                                        ROW(pover_mrsh),
                                        ROW(pover_palm),
                                        ROW(pover_pine),
                                        ROW(pover_scrb),
                                        ROW(pover_spin),
                                        ROW(SmokePuff),
                                        ROW(TreeFoliageExp),
                                        ROW(TreeWoodExp),
                                        ROW(WaterExp),
                                        ROW(sboatwake),
                                        ROW(sboatwakef),
                                        ROW(snowwake),
                                        ROW(DirtWake),
                                        ROW(WaterSplash),
                                        ROW(Boatexp_Bub2m),
                                        ROW(Boatexp_Bub2s),
                                        ROW(Boatexp_Bubm),
                                        ROW(Boatexp_Bubs),
                                        ROW(Boatexp_Lastbubm),
                                        ROW(Boatexp_Lastbubs),
                                        ROW(Boatexp_Oilm),
                                        ROW(Boatexp_Shockm),
                                        ROW(Boatexp_Shocks),
                                        ROW(DebrisExp),
                                        ROW(DebrisFlamel),
                                        ROW(DebrisFlamem),
                                        ROW(DebrisFlames),
                                        ROW(DebrisSmokel),
                                        ROW(DebrisSmokem),
                                        ROW(DebrisSmokes),
                                        ROW(DemoDust),
                                        ROW(DemoDustM),
                                        ROW(GiantExp),
                                        ROW(ManFire),
                                        ROW(ManFires),
                                        ROW(MedSplash),
                                        ROW(LargeSplash),
                                        ROW(RwDust),
                                        ROW(RwWater),
                                        ROW(RwSnow),
                                        ROW(RwGrass),
                                        ROW(RwSand),
                                        ROW(ShipSmoke),
                                        ROW(SmlSplash),
                                        ROW(VexpS),
                                        ROW(VexpM),
                                        ROW(VexpL),
                                        ROW(VexpSL),
                                        ROW(BurnScar),
                                        ROW(DustBounce),
                                        ROW(DustBounceS),
                                        ROW(DustBounceF),
                                        ROW(HeloGroundHit),
                                        ROW(Type5Bubs),
                                        ROW(Type6Bubs),
                                        ROW(Boat01Steam),
                                        ROW(BoatExpSec),
                                        ROW(PDust_S),
                                        ROW(PDust_M),
                                        ROW(PDust_L),
                                        ROW(ShockWater),
                                        ROW(underH2O1),
                                        ROW(shalH2O),
                                        ROW(surfaceRings)};
#undef ROW
static_assert(std::size(REQUIRED) * sizeof(int) == sizeof(StockEffects));

static const _ParticleEffectDef* FindOrSubstitute(ParticleLibrary& library, std::string_view name) {
    if (const _ParticleEffectDef* def = library.FindEffect(name)) return def;
    const _ParticleEffectDef* substitute = library.FindEffect("stockeffect");
    if (!substitute) return nullptr;
    library.ReportFault("No particle file defines the effect " + std::string(name) + "; stockeffect takes its place");
    return substitute->Clone(name);
}

int ptl_GetEffectNumber(std::string_view name) {
    const _ParticleManager* manager = ptl_GetManager();
    if (!manager || name.empty()) return 0;
    const auto& effects = manager->library.effects;
    auto found = std::ranges::find_if(effects, [name](const auto& def) { return name_Same(def->GetId(), name); });
    return found == effects.end() ? 0 : static_cast<int>(found - effects.begin()) + 1;
}

const char* ptl_GetEffectName(int number) {
    const _ParticleManager* manager = ptl_GetManager();
    bool known = manager && number >= 1 && number <= std::ssize(manager->library.effects);
    return known ? manager->library.effects[static_cast<size_t>(number - 1)]->GetId().c_str() : nullptr;
}

int ptl_FindStockEffect(std::string_view name) {
    _ParticleManager* manager = ptl_GetManager();
    if (!manager || name.empty()) return 0;
    std::vector<const _ParticleEffectDef*>& stock = manager->stock;
    for (size_t i = 0; i < stock.size(); ++i)
        if (name_Same(stock[i]->GetId(), name)) return static_cast<int>(i) + 1;
    const _ParticleEffectDef* def = FindOrSubstitute(manager->library, name);
    if (!def) return 0;
    stock.push_back(def);
    return static_cast<int>(stock.size());
}

void ptl_CheckEffectNames() {
    _ParticleManager* manager = ptl_GetManager();
    if (!manager) return;
    for (const StockRow& row : REQUIRED) {
        ptl_Stock.*row.number = ptl_FindStockEffect(row.name);
        if (!(ptl_Stock.*row.number)) err_Log(text_Format("Particle Effect Not Found! (%s)\n", row.name));
    }
    manager->library.ResolveAll();
}
