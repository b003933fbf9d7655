// Death and medics, as the server settles them: the waits of a dead player, kill notices, reviving and healing.
#pragma once

struct DCB;
struct ServerPlayerSlot;

void server_OnPlayerDeath(DCB* player);                   // through server_SendObjectDamage
void server_ScoreKill(DCB* victim);                       // for its killer, if it has one
void server_AnnounceLoss(const ServerPlayerSlot& slot);   // to the others: they have lost their only life
bool server_CanBeRevived(const DCB* player);              // dead, and not by the knife or a shot in the head

// Both ask for a medic who is a player; they do nothing for others, and without the server role.
void server_RevivePlayer(DCB* wounded, DCB* medic);
void server_MedicHeal(DCB* patient, DCB* medic);

inline constexpr int BREATH_STEP_FRAMES = 32;
void server_BreathTick();   // once a step: who stays under water drowns
