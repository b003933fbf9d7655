#include "world/objects/dcb/husks.h"
#include "game/ticks.h"
#include "world/objects/dcb/dcb.h"
#include "world/objects/items/itemdef.h"

static constexpr int USUAL_STAGE = 50, USUAL_GAP = 25;   // ticks: of one stage, and from its start to the next one's

HuskFade dcb_GetHuskFade(const DCB* wreck) {
    auto passed = static_cast<float>(game_TickCount - wreck->husk_fade_start - wreck->husk_fade_delay);
    if (passed <= 0) return {};
    const int32_t* timing = wreck->item->destroy_timing;
    auto stage = static_cast<float>(timing[1] ? timing[1] : USUAL_STAGE);
    auto gap = static_cast<float>(timing[2] ? timing[2] : USUAL_GAP);
    HuskFade fade{passed / (stage + (HuskFade::STAGES - 1) * gap)};
    for (int i = 0; i < HuskFade::STAGES; ++i) fade.stages[i] = (passed - static_cast<float>(i) * gap) / stage;
    return fade;
}

WreckModels dcb_GetHusks(const DCB* object) {
    if (!(object->flags & DCB_WRECK)) return {};
    GpmModel *first = object->husk_model, *second = object->pending_husk;
    if (!second || !object->item) return {first};
    const ItemDef& item = *object->item;
    bool begun, over;
    if (item.husk_swap_at_sec) {   // by the clock, and "husk_swap_at" is ticks
        int since = game_TickCount - object->death_tick - item.husk_swap_at_sec;
        begun = since >= 0;
        over = begun && static_cast<float>(since) >= item.husk_swap_at;
    } else {   // by the fade, and it is a share of that
        float fade = dcb_GetHuskFade(object).whole;
        begun = fade >= item.husk_swap_at;
        over = fade >= 1;
    }
    if (over) return {second};
    return {first, begun ? second : nullptr};
}
