#include "shell/input/playermode.h"
#include "combat/player/commands.h"
#include "combat/player/player.h"
#include "combat/player/services.h"
#include "shell/input/input.h"

void inp_IntroducePlayer() {
    inp_Modes[MODE_NULL].view = player_EyeOrigin;
    inp_Modes[MODE_TROOP] = {"troop", player_HandleCommand, player_EyeOrigin};
    inp_Modes[MODE_TANK] = {"tank", player_HandleCommand, player_EyeOrigin};   // PENDING: the vehicle's own view
    player_Services.queue = inp_QueueAction;
    player_Services.is_held = inp_IsActionHeld;
}
