// Talk on the server: chat, what players call out, and the lines of their consoles. Each handler is given a slot that
// may ask (net/messages/tables.cpp) and a record that was read whole. What fails a check is dropped.
// The sender is always the connection's slot, whatever a body says.
#pragma once
#include "net/messages/talk.h"

struct DCB;
struct ServerPlayerSlot;

// --- chat.cpp

void server_OnChat(ServerPlayerSlot* slot, const TextRequest& line);
void server_Say(std::string_view text);                  // to everybody, by whoever runs a server on which nobody plays
bool server_IsListening(const ServerPlayerSlot& slot);   // they have entered the game, or saw it end
bool server_MayTalk(ServerPlayerSlot* slot);             // a line a second; true counts as one

// --- calls.cpp

void server_OnRadio(ServerPlayerSlot* slot, const RadioRequest& call);
void server_OnEmote(ServerPlayerSlot* slot, const EmoteRequest& call);
void server_OnMedicCall(ServerPlayerSlot* slot, const MedicRequest& call);
int server_FindLocation(const DCB* object);                    // among the mission's names; -1: nowhere
bool server_AreNear(const DCB* a, const DCB* b, int metres);   // on each axis
bool server_ShareVehicle(const DCB* a, const DCB* b);

// --- console.cpp

void server_OnConsoleLine(ServerPlayerSlot* slot, const ConsoleRequest& request);
void server_OnAdminLine(ServerPlayerSlot* slot, const AdminRequest& request);
bool server_ClientTextCommand(std::string_view text, ServerPlayerSlot* slot);   // null: the server's own console
bool server_SetNetworkDelay(int value);                                         // false: above 100

inline constexpr char CEASE_FIRE_BEGINS[] = "* * * CEASE FIRE IS IN EFFECT! * * *";
inline constexpr char CEASE_FIRE_ENDS[] = "* * * THE CEASE FIRE IS OVER! * * *";
void server_SetCeaseFire(bool on);   // nobody shoots, and the computer's soldiers hold their fire, too
