// Force feedback: the controller shakes with the player's weapon, their wounds and their vehicle.
#pragma once

void player_UpdateFeedback();   // once a frame
