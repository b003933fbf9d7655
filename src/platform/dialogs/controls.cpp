// The controls of dialogs: labels with hot keys, menus, groups, fields, buttons and lists.
#include "core/input/keyboard.h"
#include "platform/dialogs/internal.h"
#include "platform/files/textcode.h"
#include <algorithm>
#include <cctype>
#include <imgui/imgui.h>
#include <imgui/imgui_stdlib.h>
#include <vector>

using namespace dlg;

std::string dlg::ToUtf8(std::string_view text) { return text_IsUtf8(text) ? std::string(text) : text_AnsiToUtf8(text); }

// ---- Labels

Label dlg::ReadLabel(std::string_view label) {
    Label out;
    for (size_t i = 0; i < label.size(); ++i) {
        bool marks = label[i] == '&' && i + 1 < label.size();
        if (marks && label[++i] != '&') {
            out.hotKey = std::toupper(static_cast<unsigned char>(label[i]));
            out.hotAt = out.text.size();
        }
        out.text += label[i];
    }
    return out;
}

static int controls = 0;

void dlg::StartControls() { controls = 0; }
static void BeginControl() { ImGui::PushID(controls++); }
static void EndControl() { ImGui::PopID(); }

float dlg::Letters(float count) { return count * ImGui::CalcTextSize("0").x; }

static void ShowText(std::string_view text) { ImGui::TextUnformatted(text.data(), text.data() + text.size()); }

// The line below the letter that chooses a menu's entry.
static void Underline(const Label& label, ImVec2 textAt) {
    if (!label.hotKey) return;
    const char* text = label.text.c_str();
    float from = ImGui::CalcTextSize(text, text + label.hotAt).x;
    float to = ImGui::CalcTextSize(text, text + label.hotAt + 1).x;
    float y = textAt.y + ImGui::GetFontSize();
    ImGui::GetWindowDrawList()->AddLine({textAt.x + from, y}, {textAt.x + to, y}, ImGui::GetColorU32(ImGuiCol_Text));
}

// ---- Menus

bool dlg_BeginMenuBar() { return ImGui::BeginMenuBar(); }
void dlg_EndMenuBar() { ImGui::EndMenuBar(); }

bool dlg_BeginMenu(const char* label) {
    Label read = ReadLabel(label);
    ImVec2 at = ImGui::GetCursorScreenPos(), padding = ImGui::GetStyle().FramePadding;
    Underline(read, {at.x + ImGui::GetStyle().ItemSpacing.x / 2, at.y + padding.y});
    if (IsUsable() && IsAltDown() && WasPressed(read.hotKey)) ImGui::OpenPopup(read.text.c_str());
    bool open = ImGui::BeginMenu(read.text.c_str(), IsUsable());
    if (!open) NoteControl(read.text);
    if (!open) return false;
    if (WasPressed(KEY_ESCAPE)) ImGui::CloseCurrentPopup();
    return true;
}
void dlg_EndMenu() { ImGui::EndMenu(); }

bool dlg_MenuItem(const char* label, bool checked) {
    Label read = ReadLabel(label);
    Underline(read, ImGui::GetCursorScreenPos());
    bool typed = !IsAltDown() && read.hotKey && WasPressed(read.hotKey);
    if (typed) ImGui::CloseCurrentPopup();
    bool clicked = ImGui::MenuItem(read.text.c_str(), nullptr, checked);
    NoteControl(read.text);
    return clicked || typed;
}

// ---- Layout

void dlg_SameLine(float letters) { ImGui::SameLine(letters > 0 ? Letters(letters) : 0); }
void dlg_Text(std::string_view text) {
    ShowText(ToUtf8(text));
    NoteControl(text);
}

static constexpr float FRAME = 8;   // pixels between a group's frame and what it holds

void dlg_BeginGroup(const char* title) {
    ImGui::BeginGroup();
    ImGui::Dummy({0, FRAME / 2});
    ImGui::Indent(FRAME);
    dlg_Text(title);
}

void dlg_EndGroup() {
    ImGui::Unindent(FRAME);
    ImGui::Dummy({0, FRAME / 2});
    ImGui::EndGroup();
    ImVec2 from = ImGui::GetItemRectMin(), to = ImGui::GetItemRectMax();
    to.x += FRAME;
    ImGui::GetWindowDrawList()->AddRect(from, to, ImGui::GetColorU32(ImGuiCol_Border), /*rounding=*/3);
    ImGui::SameLine(0, FRAME);
    ImGui::Dummy({1, to.y - from.y});   // what comes beside it keeps off the frame
}

void dlg_BeginDisabled(bool disabled) { ImGui::BeginDisabled(disabled); }
void dlg_EndDisabled() { ImGui::EndDisabled(); }

// ---- Fields

static void BeginField(const FieldLabel& label) {
    BeginControl();
    float left = ImGui::GetCursorPosX();
    ImGui::AlignTextToFramePadding();
    ShowText(ToUtf8(label.text));
    ImGui::SameLine();
    ImGui::SetCursorPosX(left + Letters(label.width));
    ImGui::SetNextItemWidth(Letters(label.field));
}

FieldEvent dlg_Edit(const FieldLabel& label, std::string* text, size_t most) {
    BeginField(label);
    std::string shown = ToUtf8(*text);
    shown.resize(std::max(most, shown.size()) + 1);   // the field takes as much as there is room for
    if (ImGui::InputText("##field", shown.data(), shown.size())) *text = text_Utf8ToAnsi(shown.c_str()).substr(0, most);
    NoteControl(label.text);
    bool left = ImGui::IsItemDeactivatedAfterEdit();
    EndControl();
    return left ? FIELD_LEFT : FIELD_NONE;
}

bool dlg_Combo(const FieldLabel& label, int* value, std::span<const DialogChoice> choices) {
    BeginField(label);
    auto chosen = std::ranges::find(choices, *value, &DialogChoice::value);
    int before = *value;
    bool open = ImGui::BeginCombo("##field", chosen != choices.end() ? chosen->name : "");
    if (!open) NoteControl(label.text);
    if (open) {
        for (const DialogChoice& choice : choices) {
            if (ImGui::Selectable(choice.name, choice.value == before)) *value = choice.value;
            NoteControl(choice.name);
        }
        if (WasPressed(KEY_ESCAPE)) ImGui::CloseCurrentPopup();
        ImGui::EndCombo();
    }
    EndControl();
    return *value != before;
}

bool dlg_CheckBox(const char* label, bool* on) {
    bool clicked = ImGui::Checkbox(ReadLabel(label).text.c_str(), on);
    NoteControl(label);
    return clicked;
}

bool dlg_Radio(const char* label, bool chosen) {
    bool clicked = ImGui::RadioButton(ReadLabel(label).text.c_str(), chosen);
    NoteControl(label);
    return clicked;
}

bool dlg_Button(const char* label, ButtonKey key) {
    bool typed = key != BUTTON_WITHOUT_KEY && IsUsable() && !IsPopupUp() &&
                 WasPressed(key == BUTTON_ON_ENTER ? KEY_ENTER : KEY_ESCAPE);
    std::string text = ReadLabel(label).text;
    bool isShort = ImGui::CalcTextSize(text.c_str()).x < Letters(8);
    BeginControl();
    bool clicked = ImGui::Button(text.c_str(), {isShort ? Letters(10) : 0, 0});   // a row of short ones looks even
    NoteControl(text);
    EndControl();
    return clicked || typed;
}

// ---- Lists

// The library leaves a list out where nothing of it could be seen, as in a window's first tick.
static struct {
    bool open = false;
    int rows = 0;
} list;

void dlg_BeginList(std::span<const ListColumn> columns, int rows) {
    const ImGuiStyle& style = ImGui::GetStyle();
    ImVec2 size{style.ScrollbarSize, ImGui::GetTextLineHeightWithSpacing() * static_cast<float>(rows + 1) + 4};
    for (const ListColumn& column : columns) size.x += Letters(column.width) + 2 * style.CellPadding.x;
    BeginControl();
    constexpr int LOOK =
        ImGuiTableFlags_ScrollY | ImGuiTableFlags_RowBg | ImGuiTableFlags_BordersOuter | ImGuiTableFlags_SizingFixedFit;
    list = {ImGui::BeginTable("##list", static_cast<int>(columns.size()), LOOK, size)};
    if (!list.open) return;
    ImGui::TableSetupScrollFreeze(0, 1);
    for (const ListColumn& column : columns)
        ImGui::TableSetupColumn(column.title, ImGuiTableColumnFlags_WidthFixed, Letters(column.width));
    ImGui::TableHeadersRow();
}

ListClick dlg_ListRow(std::initializer_list<std::string_view> cells, bool selected) {
    if (!list.open) return LIST_NONE;
    ImGui::TableNextRow();
    ImGui::TableNextColumn();
    ImGui::PushID(list.rows++);
    bool clicked = ImGui::Selectable("##row", selected,
                                     ImGuiSelectableFlags_SpanAllColumns | ImGuiSelectableFlags_AllowDoubleClick);
    ImGui::PopID();
    ImGui::SameLine(0, 0);
    for (const std::string_view& cell : cells) {
        if (&cell != cells.begin()) ImGui::TableNextColumn();
        dlg_Text(cell);
    }
    return !clicked ? LIST_NONE : ImGui::IsMouseDoubleClicked(0) ? LIST_DOUBLE_CLICK : LIST_CLICK;
}

void dlg_EndList() {
    if (list.open) ImGui::EndTable();
    EndControl();
}
