#include "platform/dialogs/dialogs.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "platform/dialogs/internal.h"
#include "platform/files/textcode.h"
#include "platform/gpu/gpu.h"
#include "platform/systemfont.h"
#include <deque>
#include <imgui/imgui.h>
#include <list>
#include <utility>
#include <vector>

static constexpr int MOUSE_SLOT = 1;
static constexpr int NOTCH = 120;
static constexpr float TICK_SECONDS = 0.016f;

// ---- Input
// Events wait for the next tick. It takes no more than one press or release, so that a quick click is seen as one.

namespace {

struct InputEvent {
    enum Kind { MOVE, BUTTON, WHEEL, KEY, CHARACTER } kind;
    int a = 0, b = 0;
};

struct Modal {
    std::string title;
    std::function<bool()> content;
};

struct Dialogs {
    ImGuiContext* context = nullptr;
    std::deque<InputEvent> events;
    int pressed = KEY_NONE;   // the key that went down in this tick
    std::list<Modal> modals;
    int modalsSoFar = 0;
    size_t modalsUp = 0;     // when the tick began
    size_t describing = 0;   // 0 the plain windows, then the modal ones
    bool popupUp = false, mouseOver = false, drawable = false;
    GpuTextureRef letters;
    std::vector<ShownControl> shown;
};

Dialogs state;

}   // namespace

static void OnMouse(const MouseEvent& event) {
    state.events.push_back({InputEvent::MOVE, event.x, event.y});
    if (event.what == MOUSE_LEFT_PRESS || event.what == MOUSE_LEFT_DOUBLE)
        state.events.push_back({InputEvent::BUTTON, true});
    if (event.what == MOUSE_LEFT_RELEASE) state.events.push_back({InputEvent::BUTTON, false});
    if (event.wheel) state.events.push_back({InputEvent::WHEEL, event.wheel});
}

static void OnKey(KeyMessage message, uint32_t code, uint32_t data) {
    constexpr uint32_t FIRST_LETTER = 32, REPEATED = 0x40000000;
    if (message == KeyMessage::Down && data & REPEATED) return;   // the library repeats by itself
    if (message != KeyMessage::Character)
        state.events.push_back({InputEvent::KEY, static_cast<int>(code), message == KeyMessage::Down});
    else if (code >= FIRST_LETTER)
        state.events.push_back({InputEvent::CHARACTER, static_cast<int>(code)});
}

struct KeyPair {
    ImGuiKey key;
    int code;
};
static constexpr KeyPair KEYS[] = {
    {ImGuiKey_Tab, KEY_TAB},
    {ImGuiKey_LeftArrow, KEY_LEFT},
    {ImGuiKey_RightArrow, KEY_RIGHT},
    {ImGuiKey_UpArrow, KEY_UP},
    {ImGuiKey_DownArrow, KEY_DOWN},
    {ImGuiKey_PageUp, KEY_PAGE_UP},
    {ImGuiKey_PageDown, KEY_PAGE_DOWN},
    {ImGuiKey_Home, KEY_HOME},
    {ImGuiKey_End, KEY_END},
    {ImGuiKey_Insert, KEY_INSERT},
    {ImGuiKey_Delete, KEY_DELETE},
    {ImGuiKey_Backspace, KEY_BACKSPACE},
    {ImGuiKey_Space, KEY_SPACE},
    {ImGuiKey_Enter, KEY_ENTER},
    {ImGuiKey_Escape, KEY_ESCAPE},
    {ImGuiKey_A, 'A'},
    {ImGuiKey_C, 'C'},
    {ImGuiKey_V, 'V'},
    {ImGuiKey_X, 'X'},
    {ImGuiKey_Y, 'Y'},
    {ImGuiKey_Z, 'Z'},
};

#if IMGUI_VERSION_NUM >= 18900
static void SetUpKeys(ImGuiIO& io) { io.ConfigInputTrickleEventQueue = false; }   // TakeEvents does that
static void ReleaseKeys(ImGuiIO& io) { io.ClearInputKeys(); }
static void TakeKey(ImGuiIO& io, int code, bool down) {
    for (const KeyPair& pair : KEYS)
        if (pair.code == code) io.AddKeyEvent(pair.key, down);
    if (code == KEY_CTRL) io.AddKeyEvent(ImGuiMod_Ctrl, down);
    if (code == KEY_SHIFT) io.AddKeyEvent(ImGuiMod_Shift, down);
    if (code == KEY_ALT) io.AddKeyEvent(ImGuiMod_Alt, down);
}
#else   // Debian 12 has a library that knows keys by our codes
static void SetUpKeys(ImGuiIO& io) {
    for (const KeyPair& pair : KEYS) io.KeyMap[pair.key] = pair.code;
}
static void ReleaseKeys(ImGuiIO& io) {
    for (bool& down : io.KeysDown) down = false;
    io.KeyCtrl = io.KeyShift = io.KeyAlt = false;
}
static void TakeKey(ImGuiIO& io, int code, bool down) {
    io.KeysDown[code & 255] = down;
    io.KeyCtrl = io.KeysDown[KEY_CTRL];
    io.KeyShift = io.KeysDown[KEY_SHIFT];
    io.KeyAlt = io.KeysDown[KEY_ALT];
}
#endif

static void TakeEvent(ImGuiIO& io, const InputEvent& event) {
    switch (event.kind) {
    case InputEvent::MOVE:
        io.MousePos = {static_cast<float>(event.a), static_cast<float>(event.b)};
        break;
    case InputEvent::BUTTON:
        io.MouseDown[0] = event.a;
        break;
    case InputEvent::WHEEL:
        io.MouseWheel += static_cast<float>(event.a) / NOTCH;
        break;
    case InputEvent::KEY:
        TakeKey(io, event.a, event.b);
        if (event.b) state.pressed = event.a;
        break;
    case InputEvent::CHARACTER:
        io.AddInputCharacter(text_AnsiToUnicode(static_cast<uint8_t>(event.a)));
        break;
    }
}

static void TakeEvents() {
    state.pressed = KEY_NONE;
    for (bool pressed = false; !state.events.empty(); state.events.pop_front()) {
        const InputEvent& event = state.events.front();
        if (pressed && event.kind != InputEvent::CHARACTER) return;   // a character belongs to the key before it
        TakeEvent(ImGui::GetIO(), event);
        pressed |= event.kind == InputEvent::BUTTON || event.kind == InputEvent::KEY;
    }
}

void dlg_ListenToUser(bool on) {
    SetCallbackEx(on ? OnMouse : nullptr, MOUSE_SLOT);
    key_SetCallback(on ? OnKey : nullptr);
    state.events.clear();
    if (!state.context) return;
    ImGuiIO& io = ImGui::GetIO();
    io.ClearInputCharacters();
    ReleaseKeys(io);
    io.MouseDown[0] = false;
}

bool dlg::WasPressed(int keyCode) { return keyCode != KEY_NONE && state.pressed == keyCode; }
bool dlg::IsAltDown() { return ImGui::GetIO().KeyAlt; }
bool dlg::IsPopupUp() { return state.popupUp; }
bool dlg::IsUsable() { return state.describing == state.modalsUp; }
bool dlg_IsMouseOver() { return state.mouseOver; }

void dlg::NoteControl(std::string_view text) {
    ImVec2 from = ImGui::GetItemRectMin(), to = ImGui::GetItemRectMax();
    state.shown.push_back(
        {std::string(text), static_cast<int>((from.x + to.x) / 2), static_cast<int>((from.y + to.y) / 2), IsUsable()});
}
const std::vector<ShownControl>& dlg_GetShown() { return state.shown; }

// ---- Life

static void LoadFont(ImGuiIO& io, int height) {
    static constexpr ImWchar CODE_PAGE[] = {0x20, 0xFF, 0x152, 0x192, 0x2C6, 0x2DC, 0x2013, 0x2122, 0x20AC, 0x20AC, 0};
    auto size = static_cast<float>(11 + height / 220);
    std::string file = sys_FindFontFile("Arial", /*bold=*/false, /*italic=*/false);
    if (file.empty() || !io.Fonts->AddFontFromFileTTF(file.c_str(), size, nullptr, CODE_PAGE))
        io.Fonts->AddFontDefault();
    io.Fonts->Build();
}

static void SetLook() {
    ImGui::StyleColorsDark();
    ImGuiStyle& style = ImGui::GetStyle();
    style.WindowRounding = style.FrameRounding = 3;
    style.FrameBorderSize = 1;
    style.WindowPadding = {10, 10};
    style.Colors[ImGuiCol_WindowBg] = {0.10f, 0.11f, 0.13f, 0.95f};
    style.Colors[ImGuiCol_PopupBg] = {0.13f, 0.14f, 0.17f, 1};
}

void dlg_Open() {
    if (state.context) return;
    state.context = ImGui::CreateContext();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = io.LogFilename = nullptr;   // it writes nothing
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    SetUpKeys(io);
    SetLook();
    dlg_ListenToUser(true);
}

void dlg_Close() {
    if (!state.context) return;
    dlg_ListenToUser(false);
    ImGui::DestroyContext(state.context);
    state = {};
}

void dlg_Begin(int width, int height) {
    ImGuiIO& io = ImGui::GetIO();
    io.DisplaySize = {static_cast<float>(width), static_cast<float>(height)};
    io.DeltaTime = TICK_SECONDS;
    if (!io.Fonts->IsBuilt()) LoadFont(io, height);
    TakeEvents();
    ImGui::NewFrame();
    state.popupUp = ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopup);
    state.modalsUp = state.modals.size();
    state.describing = 0;
    state.shown.clear();
}

// ---- Windows

static void BeginWindow(const std::string& title, ImGuiWindowFlags more) {
    ImGui::Begin(title.c_str(), nullptr, ImGuiWindowFlags_AlwaysAutoResize | ImGuiWindowFlags_NoCollapse | more);
    ImGui::BeginDisabled(!dlg::IsUsable());
    dlg::StartControls();
}

static void EndWindow() {
    ImGui::EndDisabled();
    ImGui::End();
}

void dlg_BeginWindow(const char* title) {
    ImGui::SetNextWindowPos({8, 8}, ImGuiCond_Appearing);
    BeginWindow(dlg::ToUtf8(title), ImGuiWindowFlags_MenuBar | ImGuiWindowFlags_NoBringToFrontOnFocus);
}
void dlg_EndWindow() { EndWindow(); }

void dlg_OpenModal(const std::string& title, std::function<bool()> content) {
    // Two may have one title, so the library knows them by their number.
    std::string name = dlg::ToUtf8(title) + "###" + std::to_string(++state.modalsSoFar);
    state.modals.push_back({name, std::move(content)});
}

// At the lower right, where they leave the middle of the picture free; each a little off the one below it.
static bool ShowModal(Modal& modal) {
    constexpr float OFFSET = 24;
    ImVec2 corner = ImGui::GetIO().DisplaySize;
    float up = OFFSET * static_cast<float>(state.describing - 1) + 8;
    ImGui::SetNextWindowPos({corner.x - up, corner.y - up}, ImGuiCond_Appearing, {1, 1});
    BeginWindow(modal.title, dlg::IsUsable() ? 0 : ImGuiWindowFlags_NoInputs);
    bool stays = modal.content();
    EndWindow();
    return stays;
}

void dlg_End() {
    // Those that open meanwhile wait: the key that has opened one must not answer it, too.
    auto modal = state.modals.begin();
    for (size_t i = 0; i < state.modalsUp; ++i) {
        ++state.describing;
        modal = ShowModal(*modal) ? std::next(modal) : state.modals.erase(modal);
    }
    state.mouseOver = ImGui::IsWindowHovered(ImGuiHoveredFlags_AnyWindow | ImGuiHoveredFlags_AllowWhenBlockedByPopup |
                                             ImGuiHoveredFlags_AllowWhenBlockedByActiveItem);
    ImGui::Render();
    state.drawable = true;
}

// ---- Drawing

namespace {

struct Vertex {
    static constexpr uint32_t FORMAT = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX1;
    float x, y, z, rhw;
    uint32_t colour;
    float u, v;
};

}   // namespace

static void LoadLetters(GpuDevice& device) {
    if (state.letters) return;
    unsigned char* pixels = nullptr;
    int width = 0, height = 0;
    ImGui::GetIO().Fonts->GetTexDataAsRGBA32(&pixels, &width, &height);
    if (device.CreateTexture({.width = width, .height = height}, &state.letters) != GPU_OK) return;
    // All of it is white, whichever channel comes first.
    device.WriteSurface({state.letters}, gpu_WrapPixels(FMT_A8R8G8B8, width, height, pixels));
}

static void SetStates(GpuDevice& device) {
    static constexpr std::pair<uint32_t, uint32_t> STATES[] = {
        {RS_ZFUNC, CMP_ALWAYS},
        {RS_ZWRITEENABLE, 0},
        {RS_ALPHATESTENABLE, 0},
        {RS_ALPHABLENDENABLE, 1},
        {RS_SRCBLEND, BLEND_SRCALPHA},
        {RS_DESTBLEND, BLEND_INVSRCALPHA},
        {RS_CULLMODE, CULL_NONE},
        {RS_FOGENABLE, 0},
        {RS_LIGHTING, 0},
        {RS_SPECULARENABLE, 0},
        {RS_STENCILENABLE, 0},
    };
    static constexpr std::pair<uint32_t, uint32_t> STAGE[] = {
        {TSS_COLOROP, TOP_MODULATE}, {TSS_COLORARG1, TA_TEXTURE}, {TSS_COLORARG2, TA_DIFFUSE},
        {TSS_ALPHAOP, TOP_MODULATE}, {TSS_ALPHAARG1, TA_TEXTURE}, {TSS_ALPHAARG2, TA_DIFFUSE},
        {TSS_RESULTARG, TA_CURRENT}, {TSS_TEXCOORDINDEX, 0},      {TSS_TEXTURETRANSFORMFLAGS, TTFF_DISABLE},
    };
    for (auto& [name, value] : STATES) device.SetRenderState(name, value);
    for (auto& [name, value] : STAGE) device.SetTextureStageState(0, name, value);
    device.SetTextureStageState(1, TSS_COLOROP, TOP_DISABLE);
    device.SetTextureStageState(1, TSS_ALPHAOP, TOP_DISABLE);
    for (uint32_t filter : {SAMP_MINFILTER, SAMP_MAGFILTER}) device.SetSamplerState(0, filter, TEXF_LINEAR);
    device.SetProgram(nullptr);
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetTexture(0, state.letters);
    device.SetFVF(Vertex::FORMAT);
}

// The library counts from pixels' corners and has red in the lowest byte.
static std::vector<Vertex> ToVertices(const ImDrawList& list) {
    std::vector<Vertex> out;
    out.reserve(static_cast<size_t>(list.VtxBuffer.Size));
    for (const ImDrawVert& v : list.VtxBuffer) {
        uint32_t colour = (v.col & 0xFF00FF00) | (v.col & 255) << 16 | (v.col >> 16 & 255);
        out.push_back({v.pos.x - 0.5f, v.pos.y - 0.5f, 0, 1, colour, v.uv.x, v.uv.y});
    }
    return out;
}

void dlg_Draw(GpuDevice& device) {
    if (!state.drawable) return;
    LoadLetters(device);
    SetStates(device);
    const ImDrawData& data = *ImGui::GetDrawData();
    for (int i = 0; i < data.CmdListsCount; ++i) {
        const ImDrawList& list = *data.CmdLists[i];
        std::vector<Vertex> vertices = ToVertices(list);
        for (const ImDrawCmd& part : list.CmdBuffer) {
            const ImVec4& clip = part.ClipRect;
            GpuRect rect{static_cast<int>(clip.x), static_cast<int>(clip.y), static_cast<int>(clip.z),
                         static_cast<int>(clip.w)};
            device.SetScissorRect(&rect);
            device.DrawIndexedPrimitiveUP(PT_TRIANGLELIST, 0, static_cast<int>(vertices.size() - part.VtxOffset),
                                          static_cast<int>(part.ElemCount / 3),
                                          &list.IdxBuffer[static_cast<int>(part.IdxOffset)],
                                          vertices.data() + part.VtxOffset, sizeof(Vertex));
        }
    }
    device.SetScissorRect(nullptr);
}
