/*
 * Runs a menu on three small pictures made on the spot and feeds it input as a player would. Mouse
 * input goes through mouse_OnInput to the callback set in the constructor and from there to
 * mnu_Menu, while keys go to the menu directly. The test_ functions build screens as mark-up text,
 * which Load passes on under the screen's name, so a test needs no screen files.
 */
#include "support/menu.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/text/format.h"
#include "platform/gpu/gpu_pixels.h"
#include <fstream>

void test_WritePng(std::string_view name, int width, int height, uint32_t (*color)(int x, int y)) {
    std::vector<uint32_t> pixels;
    // Pixels go row by row: in a picture 4 wide, number 6 is x 2, y 1.
    for (int i = 0; i < width * height; ++i) pixels.push_back(color(i % width, i / width));
    Bytes file = gpu_WritePicture(gpu_WrapPixels(FMT_A8R8G8B8, width, height, pixels.data()), FILE_PNG);
    std::ofstream(std::string(name), std::ios::binary) << std::string(file.begin(), file.end());
}

TestMenu::TestMenu(int width, int height) {
    test_UseContent();
    test_WritePng("temp_art.png", 4, 4, [](int, int) { return 0xFF808080; });
    // With cells of 8 pixels the 32 columns make four cells across: the first three are grey, the
    // last is dark blue, so the two kinds can be told apart in a picture.
    test_WritePng("test_cells.png", 32, 32, [](int x, int) { return x < 24 ? 0xFF808080 : 0xFF000080; });
    test_WritePng("test_brush.png", 8, 8, [](int, int) { return 0xFF808000; });
    mnu_CreateMenu(width, height);
    // The callback looks up mnu_Menu at each event. That is why the destructor takes it away
    // before the menu is destroyed.
    Mouse_SetCallback([](const MouseEvent& event) { mnu_Menu->OnMouse(event); });
    // The pointer starts outside the screen, so that no window lies under it until a test moves it
    // there.
    Move(-1, -1);
}

TestMenu::~TestMenu() {
    Mouse_SetCallback(nullptr);
    mnu_DestroyMenu();
}

int TestMenu::Load(std::string_view screen, std::string_view windows) {
    return mnu_Menu->LoadScreenFile(test_Screen(screen, windows), screen, PAGE_TEXT);
}

// A screen that does not load is not activated, and the caller gets the loader's result. Otherwise
// the result is that of the activation.
int TestMenu::Open(std::string_view screen, std::string_view windows) {
    int result = Load(screen, windows);
    return result == MENU_OK ? mnu_Menu->ActivateScreen(screen, PUSH_HISTORY) : result;
}

void TestMenu::Move(int x, int y) { mouse_OnInput({.x = x, .y = y}); }

void TestMenu::Press(int x, int y, int clicks) {
    mouse_OnInput({.action = MouseAction::Press, .x = x, .y = y, .button = 1, .clicks = clicks});
}

void TestMenu::Release(int x, int y) { mouse_OnInput({.action = MouseAction::Release, .x = x, .y = y, .button = 1}); }

void TestMenu::Click(int x, int y) {
    Press(x, y);
    Release(x, y);
    mnu_Menu->Update();
}

void TestMenu::Key(int code) {
    mnu_Menu->OnKey(KeyMessage::Down, static_cast<uint32_t>(code), 1);
    mnu_Menu->Update();
}

void TestMenu::Type(std::string_view text) {
    // By way of uint8_t, a byte above 127 stays positive: 0xE9 arrives as 233, not as a huge
    // number.
    for (char c : text) mnu_Menu->OnKey(KeyMessage::Character, static_cast<uint8_t>(c), 1);
    mnu_Menu->Update();
}

// The name stands in quotes but the type does not, so attributes can follow it: "RADIO CHECKED"
// becomes TYPE=RADIO CHECKED. Neither the name nor the inside is escaped, so they must be valid
// mark-up already.
std::string test_Window(std::string_view type, std::string_view name, MenuRect rect, std::string_view inside) {
    return "<WINDOW NAME=\"" + std::string(name) + "\" TYPE=" + std::string(type) + ">" +
           text_Format("<POSITION><LEFT>%d</LEFT><TOP>%d</TOP><RIGHT>%d</RIGHT><BOTTOM>%d</BOTTOM></POSITION>",
                       rect.left, rect.top, rect.right, rect.bottom) +
           std::string(inside) + "</WINDOW>\n";
}

std::string test_Screen(std::string_view name, std::string_view windows) {
    return "<SCREEN><NAME>" + std::string(name) + "</NAME>" + std::string(windows) + "</SCREEN>";
}

std::string test_EveryWindow(int tableRows) {
    // Only the two top windows get this font and frame; the windows inside them bring none of
    // their own.
    const std::string common =
        "<FONT><NAME>Arial22</NAME><DEFAULT_FG>FF707070</DEFAULT_FG><SELECTED_FG>FF7F7020</SELECTED_FG></FONT>"
        "<FRAME><STENCIL SIZE=8 INSETX=2 INSETY=2>test_cells.png</STENCIL><BRUSH>test_brush.png</BRUSH></FRAME>";
    const std::string box = "<APPEARANCE STATE=DEFAULT TYPE=COLOR>FF283038</APPEARANCE>"
                            "<APPEARANCE STATE=DEFAULT TYPE=OUTLINE>FF8090A0</APPEARANCE>"
                            "<APPEARANCE STATE=SELECTED TYPE=COLOR>FF405060</APPEARANCE>";
    const std::string bar = box + "<SHUTTLE STATE=DEFAULT TYPE=COLOR>FFA0A0A0</SHUTTLE>"
                                  "<SCROLLUP STATE=DEFAULT TYPE=IMAGE HEIGHT=4 MAP_STATE=1>test_brush.png</SCROLLUP>"
                                  "<SCROLLDOWN STATE=DEFAULT TYPE=IMAGE>test_brush.png</SCROLLDOWN>";
    std::string items = "<ITEMS JUSTIFY=LEFT><APPEARANCE STATE=SELECTED TYPE=COLOR>FF405060</APPEARANCE>", rows;
    // Values count from 0 and texts from 1: the last of the twelve has value 11 and reads "Item 12
    // of a dozen".
    for (int i = 0; i < 12; ++i) items += text_Format("<ITEM VALUE=%d>Item %d of a dozen</ITEM>", i, i + 1);
    items += "</ITEMS><SCROLLBAR>" + bar + "</SCROLLBAR>";
    // The second column is out of order on purpose of sorting: rows 0 to 6 give 0, 37, 74, 111,
    // 148, 185, 22. No number repeats within the first 200 rows.
    for (int i = 0; i < tableRows; ++i)
        rows += text_Format("<ROW><ITEM>Server %d</ITEM><ITEM COLUMN=1>%d</ITEM></ROW>", i, i * 37 % 200);
    const std::string words = "<STRING WRAP EDGE=4>A text that is &lt;B&gt;too long for its window&lt;-B&gt; goes on "
                              "in the next line,\nand so does one with a line end.</STRING>";
    auto label = [&](const char* text) { return box + "<STRING JUSTIFY=CENTER VJUSTIFY=CENTER>" + text + "</STRING>"; };
    // ONE and TWO share group 1. The list is 120 high, but twelve items of at least 20 need 240,
    // so it has something to scroll.
    const std::string left =
        test_Window("STATIC DRAW_FRAME", "WORDS", {20, 20, 240, 110}, words) +
        test_Window("BUTTON", "GO", {20, 130, 140, 160},
                    label("Start Game") + "<HOTKEY>g</HOTKEY>" + "<ACTION TYPE=APPMSG>GO</ACTION>") +
        test_Window("RADIO CHECKED", "ONE", {150, 130, 240, 160}, label("Checked") + "<GROUP>1</GROUP>") +
        test_Window("RADIOEDIT", "TWO", {250, 130, 380, 160}, label("Rename me") + "<GROUP>1</GROUP>") +
        test_Window("LIST", "LIST", {20, 180, 240, 300}, box + items + "<MIN_ITEM_HEIGHT>20</MIN_ITEM_HEIGHT>") +
        test_Window("SCROLL", "BAR", {20, 320, 240, 340}, bar + "<ORIENTATION>HORIZONTAL</ORIENTATION>") +
        test_Window("CHECKBOX", "BOX", {20, 360, 40, 380}, label("A box")) +
        test_Window("SPINLIST", "SPIN", {20, 400, 240, 430}, box + items) +
        test_Window("EDIT MAXCHAR=20", "EDIT", {20, 450, 240, 480}, label("Edit")) +
        test_Window("COMBOBOX", "COMBO", {20, 500, 240, 530},
                    label("") + "<LIST_BOX><POSITION><TOP>30</TOP><WIDTH>220</WIDTH><HEIGHT>60</HEIGHT></POSITION>" +
                        items + "</LIST_BOX>");
    const std::string right =
        test_Window("TABLE", "TABLE", {20, 20, 380, 330},
                    box + "<COLUMN COUNT=2 SPACING=2><HEADER COLUMN=0 WIDTH=200>Name</HEADER>" +
                        "<HEADER COLUMN=1 PRIMARY_SORT SORT=1 WIDTH=100>Ping</HEADER></COLUMN><ITEMS>" + rows +
                        "</ITEMS><SCROLLBAR>" + bar + "</SCROLLBAR>") +
        test_Window("MULTILINE_EDIT", "NOTES", {20, 350, 380, 450}, box + "<STRING>Two\nlines</STRING>") +
        test_Window("MARQUEE_WND", "ROLL", {20, 470, 380, 580}, box);
    // The halves meet at x 400 and fill the 800 by 600 of a default TestMenu. Other sizes leave a
    // margin or cut windows off.
    return test_Window("PLAIN", "LEFT", {0, 0, 400, 600}, common + left) +
           test_Window("PLAIN", "RIGHT", {400, 0, 800, 600}, common + right);
}
