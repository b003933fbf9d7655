// Dialogs: windows with lists, fields and buttons over the game's picture, for the tools that the program carries.
//
// Nothing is kept but where windows are and what has the focus: the owner describes its windows anew in every tick, and
// each call tells what the user has just done there.
//
//     dlg_Begin(width, height);
//     if (dlg_BeginWindow("Colours")) {
//         if (dlg_Edit({"Red"}, &red, 3) == FIELD_LEFT) ...
//         if (dlg_Button("Mix")) dlg_ShowMessage("Colours", "Mixed.");
//     }
//     dlg_EndWindow();
//     dlg_End();
//
// Texts are the game's own: Windows-1252. In a label "&" marks the hot key, "&&" is an "&".
// Main thread only. This folder is the only place that knows the library beneath.
// The game itself does not call dlg_GetShown.
#pragma once
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class GpuDevice;

// ---- Life

void dlg_Open();                  // takes the keyboard and the mouse
void dlg_Close();                 // gives them back; all windows are forgotten
void dlg_ListenToUser(bool on);   // off: the game has keyboard and mouse for a while
bool dlg_IsMouseOver();           // a window, of those that the last tick showed

void dlg_Begin(int width, int height);   // of the picture
void dlg_End();                          // shows the modal dialogs, too
void dlg_Draw(GpuDevice& device);        // what the last tick has described. Leaves its states changed

// ---- Windows

// At the left edge of the picture at first. Nothing in it can be used while a modal dialog is up.
void dlg_BeginWindow(const char* title);
void dlg_EndWindow();

// Modal dialogs lie on each other, and only the topmost can be used. `content` describes one in every tick, until it
// returns false. It may open others, which come up at the next tick.
void dlg_OpenModal(const std::string& title, std::function<bool()> content);
inline constexpr bool DIALOG_STAYS = true, DIALOG_ENDS = false;

void dlg_ShowMessage(const std::string& caption, const std::string& text);
enum DialogAnswer { ANSWER_YES, ANSWER_NO };
void dlg_Ask(const std::string& caption, const std::string& text, DialogAnswer enterMeans,
             const std::function<void(DialogAnswer answer)>& answered);

struct FileFilter {
    const char *name, *pattern;   // "Pictures (*.PCX)", "*.pcx"
};
struct FileQuestion {
    const char* title;
    std::span<const FileFilter> filters;
    std::string name;     // at first
    const char* button;   // "Open"
};
// `chosen` gets the path from the program's folder, 255 characters at most, and "" when the question was cancelled. The
// file need not be there.
void dlg_AskFile(const FileQuestion& question, std::function<void(const std::string& path)> chosen);

// ---- Menus

bool dlg_BeginMenuBar();   // right after BeginWindow
void dlg_EndMenuBar();
bool dlg_BeginMenu(const char* label);   // its items, and then EndMenu, only where it is open
void dlg_EndMenu();
bool dlg_MenuItem(const char* label, bool checked = false);

// ---- Controls, from top to bottom

void dlg_SameLine(float letters = 0);   // the next control stands beside the last one, or so far from the left edge
void dlg_Text(std::string_view text);
void dlg_BeginGroup(const char* title);   // a frame
void dlg_EndGroup();
void dlg_BeginDisabled(bool disabled = true);
void dlg_EndDisabled();

// Sizes are in letters.
struct FieldLabel {
    const char* text;
    float width = 10;   // of the label, which stands before its field
    float field = 12;
};

enum FieldEvent { FIELD_NONE, FIELD_LEFT };   // it was changed, and has now lost the focus
FieldEvent dlg_Edit(const FieldLabel& label, std::string* text, size_t most);

struct DialogChoice {
    const char* name;
    int value;
};
bool dlg_Combo(const FieldLabel& label, int* value, std::span<const DialogChoice> choices);   // true: it was changed
bool dlg_CheckBox(const char* label, bool* on);
bool dlg_Radio(const char* label, bool chosen);   // true: it was clicked

enum ButtonKey { BUTTON_WITHOUT_KEY, BUTTON_ON_ENTER, BUTTON_ON_ESCAPE };
bool dlg_Button(const char* label, ButtonKey key = BUTTON_WITHOUT_KEY);

struct ListColumn {
    const char* title;
    float width;   // letters; 0: the rest
};
enum ListClick { LIST_NONE, LIST_CLICK, LIST_DOUBLE_CLICK };
void dlg_BeginList(std::span<const ListColumn> columns, int rows);   // so many are in sight
ListClick dlg_ListRow(std::initializer_list<std::string_view> cells, bool selected);
void dlg_EndList();

// ---- For tests, which click and type as users do

struct ShownControl {
    std::string text;   // what is written on it or before it, or in it
    int x, y;           // its middle
    bool usable;
};
const std::vector<ShownControl>& dlg_GetShown();   // by the last tick, texts among them
