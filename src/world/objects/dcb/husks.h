// Husks: which model a wreck has now. Its first husk fades into a second one, if its item has two.
// All follows from the ticks since it broke and nothing is stored, so what is hit is the same whether or not the wreck
// was ever drawn.
#pragma once

struct DCB;
struct GpmModel;

// The fade has five stages that overlap. Each value runs from 0 to 1 and on; all are 0 during the item's delay.
struct HuskFade {
    static constexpr int STAGES = 5;
    float whole = 0;
    float stages[STAGES] = {};
};
HuskFade dcb_GetHuskFade(const DCB* wreck);

struct WreckModels {
    GpmModel* current = nullptr;   // null: it is no wreck, or has no husk
    GpmModel* coming = nullptr;    // seen besides for a while, before it takes over
};
WreckModels dcb_GetHusks(const DCB* object);
