#include "vehicles/ai/messages.h"

// PENDING: the table of AI records
uint16_t ai_GetRecordIndex(const AiVehicleRecord*) { return 0; }

// PENDING: the queue and its delivery
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] void ai_PostMessage(const AiMessage&) {}
void ai_RunMessagePump() {}
