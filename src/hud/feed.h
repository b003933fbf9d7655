// What the HUD and the overlays show of things that other modules will know: each writes its part here, and the HUD
// only reads. Cleared by hud_Init.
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

    // PENDING: filled by the client of a network game
    int role = NO_ROLE;        // AttackRole, in "AD"
    bool enemy_tags = false;   // the server lets everybody see everybody's name
};
extern HudFeed hud_Feed;
