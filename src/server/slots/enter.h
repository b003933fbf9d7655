// Entering: how a player with a slot gets into the running mission, and what they are sent each frame from then on.
#pragma once

struct EnterRequest;
struct ServerPlayerSlot;

void server_EnterGame(ServerPlayerSlot* slot, const EnterRequest& request);   // once a mission; later ones are ignored
void server_JoinStep(ServerPlayerSlot* slot);                                 // once a frame
