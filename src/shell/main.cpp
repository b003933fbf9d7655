// The program's entry.
#include "core/system.h"
#include "shell/start/startup.h"
#include <cstdlib>

int main(int argc, char** argv) {
    sys_CatchExceptions();
    int status = EXIT_SUCCESS;
    if (!main_StartUp({argv + 1, argv + argc}, &status)) return status;
    if (!main_OpenWindow()) return EXIT_FAILURE;   // the window has said why
    status = main_Run();
    main_Shutdown();
    return status;
}
