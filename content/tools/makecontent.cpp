// Turns the readable sources of content/ into the game's formats and packs them into one archive.
// makecontent SOURCE_FOLDER OUTPUT_FOLDER
#include "core/log/log.h"

int main(int argc, char**) {
    if (argc != 3) {
        log_Info("usage: makecontent SOURCE_FOLDER OUTPUT_FOLDER");
        return 2;
    }
    return 0;   // PENDING: the archive
}
