/*
 * Takes the program from its arguments to a window and, at the end, out again. main_StartUp must
 * run first: it fills main_Switches and main_HostFile, and main_OpenWindow goes by the switches. A
 * dedicated host file turns serveOnly on, so that file is read after the switches and before a
 * window is considered.
 */
#include "shell/start/startup.h"
#include "audio/output.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/system.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/atexit.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "platform/desktop/window.h"
#include "platform/files/diskfile.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "server/checks/punts.h"
#include <cctype>
#include <cstdlib>

HostFile main_HostFile;

static constexpr int INSTANCES = 64;

static std::string InstanceName(int number) { return text_Format("semaphore:%s:%d", PRODUCT_NAME, number); }

// Tries the locks from 1 up and stops at the first it gets: with 1 and 2 taken, this is instance
// 3. When 1 to 63 are all taken it returns 64 without trying that lock.
static int TakeInstanceNumber() {
    int number = 1;
    while (number < INSTANCES && !process_Lock(InstanceName(number))) ++number;
    return number;
}

// "dedicated" of the host file or, where that says nothing of it, of "game.cfg".
static bool IsDedicated() {
    for (const auto& [key, value] : main_HostFile.values)
        if (name_Same(key, "dedicated")) return main_HostFile.settings.dedicated;
    Bytes data;
    GameSettings settings;
    std::string problem;
    // Read into a local copy, because the settings proper are loaded later. A file that is missing
    // or cannot be read counts as not dedicated, and `problem` is dropped.
    return file_ReadDiskAll("game.cfg", &data) &&
           cfg_ReadSettings({reinterpret_cast<const char*>(data.data()), data.size()}, &settings, &problem) &&
           settings.dedicated;
}

// False, with one line that says why: there is nothing to host.
static bool ReadHostFile() {
    const std::string& path = main_Switches.hostFile;
    std::string problem;
    if (path.empty()) {
        if (!main_Switches.serveOnly || win_HasDesktop()) return true;
        log_Problem("Without a display /SERVEONLY needs /HOST and a file that says what to host");
        return false;
    }
    if (!host_ReadFile(path, &main_HostFile, &problem)) {
        log_Problem("%s cannot be hosted from: %s", text_Printable(path).c_str(), problem.c_str());
        return false;
    }
    if (IsDedicated()) main_Switches.serveOnly = main_Switches.windowed = true;
    return true;
}

bool main_StartUp(const std::vector<std::string>& arguments, int* status) {
    int instance = TakeInstanceNumber();
    switches_Read(arguments, &main_Switches);
    switches_ReadMarkers(&main_Switches);
    err_EnableLog(main_Switches.errorLog);
    server_LogPuntText(/*slot=*/nullptr, "START", "");   // while they are on, both logs begin anew with each run
    server_LogCheatText(/*slot=*/nullptr, "START");
    game_Facts.physical_mb = machine_PhysicalMB();

    // The host file has not been read yet, so naming one is enough here, whether or not it turns
    // out to be dedicated.
    bool mayBeSecond = main_Switches.many || main_Switches.serveOnly || !main_Switches.hostFile.empty();
    if (instance > 1 && !mayBeSecond) {
        bool raised = process_AskToRaise(InstanceName(1));
        log_Info("%s runs already%s. /MANY starts another one", PRODUCT_NAME, raised ? "; it comes to the front" : "");
        *status = EXIT_SUCCESS;
        return false;
    }
    process_CatchTerminate();
    if (!ReadHostFile()) *status = EXIT_FAILURE;
    // The way to success only reads `status`, so the caller has to pass it in as EXIT_SUCCESS.
    return *status == EXIT_SUCCESS;
}

// A server has a window only where somebody could see it.
bool main_OpenWindow() {
    bool serves = main_Switches.serveOnly;
    if (serves) win_SetUnattended();
    bool opened = (!serves || win_HasDesktop()) && sys_CreateWindow(PRODUCT_NAME, {.destroyed = aud_Shutdown});
    // For a server a missing window is no failure; it goes on without one.
    if (!opened && !serves) return false;
    sys_SetRunInBackground(serves);
    if (!serves) sys_StartTimer();
    return true;
}

void main_Shutdown() {
    sys_DestroyWindow();
    sys_StopTimer();
    main_OpenAfterExit();
}

std::string main_ReadCountryCode() {
    Bytes data;
    // The size is tested before the letters are: "DE" gives DE, while "D1" or a single byte gives
    // an empty string.
    if (!file_ReadDiskAll("CC.BIN", &data) || data.size() < 2 || !std::isalpha(data[0]) || !std::isalpha(data[1]))
        return {};
    return {static_cast<char>(data[0]), static_cast<char>(data[1])};
}
