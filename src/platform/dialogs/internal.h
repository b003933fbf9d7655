// What the files of this folder share.
#pragma once
#include "platform/dialogs/dialogs.h"

namespace dlg {

bool WasPressed(int keyCode);   // in this tick
bool IsAltDown();
bool IsPopupUp();   // a menu or the list of a combo box, when the tick began
bool IsUsable();    // the window that is being described is the topmost

struct Label {
    std::string text;   // UTF-8, without its marks
    int hotKey = 0;     // a key code; 0: none
    size_t hotAt = 0;   // the letter's place in the text
};
Label ReadLabel(std::string_view label);
void NoteControl(std::string_view text);     // the last one, for dlg_GetShown
void StartControls();                        // of a window: they are known by their order
float Letters(float count);                  // in pixels
std::string ToUtf8(std::string_view text);   // names of files may be that already

}   // namespace dlg
