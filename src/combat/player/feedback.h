// Force feedback: the controller shakes with the player's weapon, his wounds and his vehicle.
#pragma once

void player_UpdateFeedback();   // once a frame
