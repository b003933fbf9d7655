// Joins the input layer and the local player's commands: the input modes "troop" and "tank", and what the player's
// commands ask of the shell.
#pragma once

void inp_IntroducePlayer();   // once, at start-up
