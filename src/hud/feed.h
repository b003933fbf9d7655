// What the HUD and the overlays show of things that other modules know: each writes its part here, and the HUD only
// reads. Cleared by hud_Init.
// Safe without a device.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

enum AttackRole { NO_ROLE = 0, ROLE_DEFENDS = 0x1, ROLE_ATTACKS = 0x2 };

struct SaveSlotInfo {
    std::string label;
    int32_t clock = 0;   // ticks played
};

struct HudFeed {
    // Of the current profile, filled by the saved games.
    std::vector<std::optional<SaveSlotInfo>> saves;   // from slot 1; none: it cannot be read

    int role = NO_ROLE;   // AttackRole, in "AD"; by the client, with each scoreboard
};
extern HudFeed hud_Feed;
