#include "render/frame/screenshot.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/settings/settings.h"
#include "game/state.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "gfx/ghw/frame/scene.h"
#include "platform/files/diskfile.h"

static constexpr int MOST_PICTURES = 100000;
static constexpr const char* FILM_FOLDER = "film/";

static struct {
    bool asked = false, filming = false;
    int filmFrame = 0;
} capture;

void loop_AskScreenshot() { capture.asked = true; }
bool loop_IsFilming() { return capture.filming; }

void loop_ToggleFilm() {
    capture.filming = !capture.filming && disk_MakeFolder(FILM_FOLDER);
    state_SetOneTickPerFrame(capture.filming);
}

// The first free name from `number` on; empty when all are taken.
static std::string FreeName(const char* folder, int& number, const char* extension) {
    for (; number < MOST_PICTURES; ++number) {
        std::string name = text_Format("%sSS%05d.%s", folder, number, extension);
        if (!file_Exists(name)) return name;
    }
    return {};
}

// On the screen, too: who plays reads no log.
static void Complain(const char* key) {
    const char* text = text_GetGameString("Misc", key);
    log_Problem("%s", text);
    hud_AddChatMessage(text, -1, LOG_TICKS);
}

static bool Write(const std::string& name, int kind) { return !name.empty() && Ghw::TakeSnapshot(name, kind) == 0; }

void main_WriteScreenshot() {
    if (capture.filming) {
        if (Write(FreeName(FILM_FOLDER, capture.filmFrame, "tga"), FILE_TGA)) return;
        Complain("STRMISC_FILM_ENDS");
        loop_ToggleFilm();
    }
    if (!capture.asked) return;
    capture.asked = false;
    const std::string& format = cfg_Settings.screenshot_format;
    bool tga = name_Same(format, "tga"), bmp = name_Same(format, "bmp");
    int number = 0;
    std::string name = FreeName("", number, tga ? "tga" : bmp ? "bmp" : "png");
    if (Write(name, tga ? FILE_TGA : bmp ? FILE_BMP : FILE_PNG))
        log_Info("Screenshot %s", name.c_str());
    else
        Complain("STRMISC_NO_SCREENSHOT");
}
