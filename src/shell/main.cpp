// The program's entry.
#include "core/log/log.h"

int main() {
    log_Info("QUILLMARK TARNWATCH");   // PENDING: start-up
    return 0;
}
