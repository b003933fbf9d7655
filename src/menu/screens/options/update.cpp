// The update program is not ours. It lies beside this one, whose files it may replace once this one has ended.
#include "core/log/log.h"
#include "core/text/format.h"
#include "menu/frontend.h"
#include "menu/screens/options/options.h"
#include "platform/system/process.h"

void options_RunUpdate(MenuEvent event, const WindowEvent&, int) {
    if (event != EVENT_PRESSED) return;
    std::string program = process_ProgramFolder() + "/update.exe";
    if (!process_Start({program, std::to_string(process_Id()), "/force", "/log", "/run"}, "$$TMPEXE.$$"))
        return log_Problem("The update program %s cannot be started", text_Printable(program).c_str());
    mainmenu_ReleaseInput();
    mainmenu_Wish = WISH_EXIT;
}
