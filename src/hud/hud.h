// The head-up display: what is drawn over the world about the player's health, weapon and goals.
// Safe without a device.
#pragma once

void hud_TickHealth();   // once per world tick
