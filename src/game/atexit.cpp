#include "game/atexit.h"
#include "platform/system/process.h"

static struct {
    std::string address;
    std::vector<std::string> program;
} atExit;

void main_OpenAddressAtExit(std::string_view address) { atExit.address = address; }
void main_StartProgramAtExit(const std::vector<std::string>& arguments) { atExit.program = arguments; }

void main_OpenAfterExit() {
    if (!atExit.address.empty()) process_OpenAddress(atExit.address);
    if (!atExit.program.empty()) process_Start(atExit.program);
    atExit = {};
}
