// Stock effects that the game's code spawns by itself. Each field holds the stock number of the effect "Effect_" + its
// name, for ptl_SpawnStockEffect; 0 until ptl_CheckEffectNames has run, and with /NOPARTICLES.
// Safe without a device.
#pragma once

struct StockEffects {
    int AirExp, BigSplash, BullVDirt, BullVFlesh, BullVGrass, BullVMetal, BullVMud, BullVSand, BullVSnow, BullVStone,
        DirtExp;
    int pover_bana, pover_cact, pover_cbls, pover_mrsh, pover_palm, pover_pine, pover_scrb, pover_spin;
    int SmokePuff, TreeFoliageExp, TreeWoodExp, WaterExp, sboatwake, sboatwakef, snowwake, DirtWake, WaterSplash;
    int Boatexp_Bub2m, Boatexp_Bub2s, Boatexp_Bubm, Boatexp_Bubs, Boatexp_Lastbubm, Boatexp_Lastbubs, Boatexp_Oilm,
        Boatexp_Shockm, Boatexp_Shocks;
    int DebrisExp, DebrisFlamel, DebrisFlamem, DebrisFlames, DebrisSmokel, DebrisSmokem, DebrisSmokes;
    int DemoDust, DemoDustM, GiantExp, ManFire, ManFires, MedSplash, LargeSplash;
    int RwDust, RwWater, RwSnow, RwGrass, RwSand, ShipSmoke, SmlSplash;
    int VexpS, VexpM, VexpL, VexpSL, BurnScar, DustBounce, DustBounceS, DustBounceF, HeloGroundHit;
    int Type5Bubs, Type6Bubs, Boat01Steam, BoatExpSec, PDust_S, PDust_M, PDust_L, ShockWater, underH2O1, shalH2O,
        surfaceRings;
};
extern StockEffects ptl_Stock;
