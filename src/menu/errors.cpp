/*
 * Shows an error or a warning in a box, and ends the program after the error or when the player
 * cancels the warning. Both ways out go through End, which gives back mouse, timer and window
 * before std::exit runs.
 */
#include "menu/errors.h"
#include "core/files/files.h"
#include "core/input/mouse.h"
#include "core/log/log.h"
#include "core/system.h"
#include "net/session/manager.h"
#include "platform/desktop/window.h"
#include "render/manager/manager.h"
#include "vexa/wire/manager.h"
#include <cstdlib>
#include <string>

void main_CloseInHaste() {
    if (net_Manager.manager) net_Manager.manager->FlushLogs();
    mouse_Capture(false);
    sys_StopTimer();
    sys_DestroyWindow();
}

[[noreturn]] static void End(int status) {
    main_CloseInHaste();
    std::exit(status);
}

void main_FatalError(std::string_view text) {
    std::string whole(text);
    int width, height;
    win_GetSize(&width, &height);
    if (width == 0) file_Replace("EARLYERR.TXT", whole + "\n");
    err_Log(whole);
    gfx_Manager.ReleaseHardware();
    win_SetMode(width, height, /*fullScreen=*/false);   // the message would lie behind a full screen
    win_ShowMessage("Program Error", whole);
    End(EXIT_FAILURE);
}

void main_SoftwareWarning(const char* caption, const char* text) {
    // Cancelling is the player's own choice and exits with EXIT_SUCCESS, where a fatal error exits
    // with EXIT_FAILURE.
    if (!win_AskOkCancel(caption ? caption : "SOFTWARE WARNING", text ? text : "NULL")) End(EXIT_SUCCESS);
}
