#include "server/senders.h"

// PENDING: message 55 to the clients
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] void server_SendObjectStateIndex(DCB*, int) {}
