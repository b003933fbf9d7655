// What players say and call out: lines, radio messages, emotes and calls for a medic, as a client sends and hears them.
#pragma once
#include "net/messages/talk.h"

void client_Say(int channel, std::string_view text);   // a TextChannel. Who types fast is heard a moment later
void client_SayNext();                                 // each tick

void client_SendRadio(int code);   // 1 to 10, as the menus list them
void client_SendEmote(int code);
void client_CallMedic();   // while they are wounded, once in five seconds

void client_OnRadioCall(const RadioCallMessage& call);
void client_OnEmote(const EmoteMessage& message);

void client_AgeRideCalls();   // once a second: whoever called for a ride is marked for half a minute
