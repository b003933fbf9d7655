#include "net/session/session.h"

int net_GetConnectionId() {
    return 0;   // PENDING: the client's connection
}
