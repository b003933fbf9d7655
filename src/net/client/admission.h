// Admission: what a client says and hears between the connection and their player slot. "PreMenu"
// (shell/menus/premenu.cpp) drives it; server/slots/admission.h has the other end.
//
//     client_SendHello          who they are        -> accepted
//     client_SendReady          the passwords    -> a probe, which is answered; then the verdict
//     client_PollAdmission      until they have a slot, maybe after a while in the queue
//     client_SendClientSetting  then the mission's start: net/client/joining/
#pragma once
#include "net/messages/admission.h"

struct ClientAdmission {
    bool accepted = false;   // the hello; taken by client_TakeAcceptance
    uint32_t verdict = 0;    // 1: admitted to the queue
    uint32_t polls = 0;
    bool has_slot = false;   // the server wants their setting
    bool queued = false;
    int place = 0, queue_length = 0;
    uint32_t queued_since = 0;                  // milliseconds of the system; 0: never
    std::string record_game, record_category;   // of their character at the lobby, which this game counts; "": of none
};
extern ClientAdmission client_Admission;

void client_SendHello();
bool client_TakeAcceptance();   // true once
void client_SendReady();
uint32_t client_PollAdmission();   // the verdict, or 0 after a round of the network
void client_SendClientSetting();

void client_OnHelloAccepted(const HelloAcceptedMessage& message);
void client_OnVerdict(const VerdictMessage& message);
void client_OnProbe(const ProbeMessage& message);
void client_OnQueue(const QueueMessage& message);
void client_OnOwnSlot(const OwnSlotMessage& message);
void client_OnQueueLeft(const QueueLeftMessage& message);
void client_OnAnswer(const AnswerMessage& message);
void client_OnConnectionName(const ConnectionNameMessage& message);
void client_OnServerInfo(const struct ServerInfoMessage& message);
