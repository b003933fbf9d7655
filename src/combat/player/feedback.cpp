#include "combat/player/feedback.h"
#include "combat/player/player.h"
#include "combat/weapons/states/states.h"
#include "core/input/joystick.h"
#include "game/game.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr int HOLD_MS = 100;   // longer than a frame, so that it does not stutter

static float ShakeOfWeapon() {
    const WeaponSlot* slot = player_Slot();
    if (!slot || !slot->weapon) return 0;
    return slot->state == WS_FIRE || slot->state == WS_RECOIL ? 0.6f : 0;
}

// The engine hums, and a hull that is thrown about is felt.
static float ShakeOfVehicle(float* hum) {
    const DCB* vehicle = player_Local->mounted_on;
    if (!obj_IsVehicle(vehicle)) return 0;
    Fixed top = std::max({vehicle->item->player_speed, vehicle->item->water_speed, 1});
    *hum = 0.05f + 0.2f * std::min(std::abs(static_cast<float>(vehicle->drive_speed)) / static_cast<float>(top), 1.0f);
    Fixed jolt = std::abs((vehicle->pose.position.z - vehicle->previous.position.z) - vehicle->velocity.z);
    return std::min(math_ToFloat(jolt) * 8, 1.0f);
}

void player_UpdateFeedback() {
    if (!player_Local || !game_Options.joystick || !joy_IsPresent()) return;
    ffb_Enable(game_Options.force_feedback && !game_IsPaused());
    float hum = 0, shake = std::max(ShakeOfVehicle(&hum), ShakeOfWeapon());
    shake = std::max(shake, static_cast<float>(player_State.hurt) / 255);
    if (shake > 0 || hum > 0) ffb_Rumble(shake, hum, HOLD_MS);
}
