// The editor's dialogs for events, one for each kind, and the table from which new events are made.
#include "cine/editor/dialogs.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/marks.h"
#include "cine/events/texts.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/text/format.h"
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

// --- Numbers and times

static constexpr int MOST = 100'000'000;   // more ticks than anybody watches: sums stay in range

int cineed_ToInt(const std::string& text) {
    return static_cast<int>(std::clamp(std::strtol(text.c_str(), nullptr, 10), -long{MOST}, long{MOST}));
}

double cineed_ToNumber(const std::string& text, double most) {
    double value = std::strtod(text.c_str(), nullptr);
    return std::isnan(value) ? 0 : std::clamp(value, -most, most);
}

// A second has 62.5 ticks.
std::string cineed_FormatTicks(int ticks) {
    int seconds = static_cast<int>(int64_t{ticks} * 2 / 125);
    return text_Format("%02d:%02d:%02d", seconds / 60, seconds % 60, ticks - seconds * 125 / 2);
}

int cineed_ParseTicks(std::string_view text) {
    double part[3] = {};
    std::string rest(text);
    const char* at = rest.c_str();
    for (double& value : part) {
        char* end = nullptr;
        value = static_cast<double>(std::strtol(at, &end, 10));
        at = end;
        if (*at++ != ':') break;
    }
    return static_cast<int>(std::clamp((part[0] * 60 + part[1]) * 62.5 + part[2], -double{MOST}, double{MOST}));
}

std::string cineed_ShowTime(int ticks) {
    return cine_File.editor_flags & CINE_SHOW_TICKS ? std::to_string(ticks) : cineed_FormatTicks(ticks);
}
int cineed_ReadTime(const std::string& text) {
    return cine_File.editor_flags & CINE_SHOW_TICKS ? cineed_ToInt(text) : cineed_ParseTicks(text);
}

// --- What all share

static constexpr size_t NUMBER = 12;   // characters of a field

CineEventDialog::CineEventDialog(CineEvent& event)
    : event_(event), start_(cineed_ShowTime(event.start)), duration_(cineed_ShowTime(event.duration)),
      end_(cineed_ShowTime(event.start + event.duration)) {}

void CineEventDialog::ShowTimes() {
    bool changed = dlg_Edit({"Start Frame", 11, 9}, &start_, NUMBER) == FIELD_LEFT;
    dlg_BeginDisabled(HasFixedLength());
    dlg_SameLine();
    changed |= dlg_Edit({"Duration", 9, 9}, &duration_, NUMBER) == FIELD_LEFT;
    if (changed) end_ = cineed_ShowTime(cineed_ReadTime(start_) + cineed_ReadTime(duration_));
    dlg_SameLine();
    if (dlg_Edit({"End Frame", 10, 9}, &end_, NUMBER) == FIELD_LEFT)
        duration_ = cineed_ShowTime(cineed_ReadTime(end_) - cineed_ReadTime(start_));
    dlg_EndDisabled();
}

bool CineEventDialog::Show(const std::function<void(bool changed)>& done) {
    ShowTimes();
    ShowFields();
    dlg_Edit({"Notes:", 11, 48}, &notes_, 255);   // nobody keeps them
    bool accepted = dlg_Button("OK", BUTTON_ON_ENTER);
    dlg_SameLine();
    bool cancelled = dlg_Button("Cancel", BUTTON_ON_ESCAPE);
    if (accepted) {
        int start = std::exchange(event_.start, cineed_ReadTime(start_));
        int duration = std::exchange(event_.duration, cineed_ReadTime(duration_));
        if (!Store()) {
            event_.start = start;
            event_.duration = duration;
            return DIALOG_STAYS;
        }
        event_.flags = render_last ? event_.flags | CINE_RENDER_LAST : event_.flags & ~uint32_t{CINE_RENDER_LAST};
        event_.Restart();
        cine_ShowTick(cine_Player.editor_tick);
    }
    if (!accepted && !cancelled) return DIALOG_STAYS;
    done(accepted);
    return DIALOG_ENDS;
}

// --- Each kind

namespace {

// Names as authors know them, for the whole picture: an image that comes in fades the scene out.
constexpr DialogChoice FADES[] = {
    {"Fade Out", CINE_FADE_IN}, {"Fade In", CINE_FADE_OUT}, {"Fade Stay", CINE_FADE_STAY}};

class ImageFadeDialog : public CineEventDialog {
public:
    explicit ImageFadeDialog(CineEventImageFade& event)
        : CineEventDialog(event), event_(event), pause_(cineed_ShowTime(event.pause_ticks)), fade_(event.fade_type),
          image_(event.source != CINE_SOURCE_RGB), file_(event.file_name) {
        for (int i = 0; i < 3; ++i) rgb_[i] = std::to_string(event.colour >> (16 - 8 * i) & 255);
    }

private:
    void ShowFields() override {
        dlg_Edit({"Pause", 11, 9}, &pause_, NUMBER);
        dlg_SameLine();
        dlg_Combo({"Fade Type", 9, 14}, &fade_, FADES);
        if (dlg_Radio("Use Image File", image_)) image_ = true;
        dlg_BeginDisabled(!image_);
        dlg_SameLine(20);
        dlg_Edit({"File", 5, 34}, &file_, 255);
        dlg_EndDisabled();
        if (dlg_Radio("Use Solid Color", !image_)) image_ = false;
        dlg_BeginDisabled(image_);
        dlg_SameLine(20);
        for (int i = 0; i < 3; ++i) {
            static constexpr const char* NAMES[] = {"R", "G", "B"};
            if (i) dlg_SameLine();
            dlg_Edit({NAMES[i], 3, 6}, &rgb_[i], NUMBER);
        }
        dlg_EndDisabled();
    }
    bool Store() override {
        auto part = [this](int i) { return static_cast<uint32_t>(cineed_ToInt(rgb_[i])) & 255; };
        event_.pause_ticks = cineed_ReadTime(pause_);
        event_.fade_type = fade_;
        event_.source = image_ ? CINE_SOURCE_IMAGE : CINE_SOURCE_RGB;
        event_.file_name = image_ ? file_ : "";
        event_.colour = image_ ? CINE_MISSING_IMAGE : 0xFF000000 | part(0) << 16 | part(1) << 8 | part(2);
        return true;
    }

    CineEventImageFade& event_;
    std::string pause_;
    int fade_;
    bool image_;
    std::string file_, rgb_[3];
};

class LetterboxDialog : public CineEventDialog {
public:
    explicit LetterboxDialog(CineEventLetterbox& event)
        : CineEventDialog(event), event_(event), fade_(event.fade_type) {}

private:
    void ShowFields() override { dlg_Combo({"Fade Type", 11, 14}, &fade_, FADES); }
    bool Store() override {
        event_.fade_type = fade_;
        return true;
    }

    CineEventLetterbox& event_;
    int fade_;
};

class EditFadeDialog : public CineEventDialog {
public:
    explicit EditFadeDialog(CineEventEditFade& event)
        : CineEventDialog(event), event_(event), first_(event.first), second_(event.second) {}

private:
    void ShowFields() override {
        dlg_Combo({"Start Camera", 13, 7}, &first_, cineed_Cameras);
        dlg_SameLine();
        dlg_Combo({"End Camera", 12, 7}, &second_, cineed_Cameras);
    }
    bool Store() override {
        event_.first = first_;
        event_.second = second_;
        return true;
    }

    CineEventEditFade& event_;
    int first_, second_;
};

class ChapterMarkerDialog : public CineEventDialog {
    using CineEventDialog::CineEventDialog;
    void ShowFields() override {}
    bool Store() override { return true; }
    bool HasFixedLength() const override { return true; }
};

// An event without a text has a stand-in for its id, which begins with "!".
std::string ShownId(const std::string& id) { return id.starts_with('!') ? "" : id; }

constexpr FieldLabel TEXT_LABEL = {"String ID", 11, 48};
constexpr size_t TEXT_ID = 63;

class TeletypeDialog : public CineEventDialog {
public:
    explicit TeletypeDialog(CineEventTeletype& event)
        : CineEventDialog(event), event_(event), x_(text_Format("%.0f", event.x)), y_(text_Format("%.0f", event.y)),
          id_(ShownId(event.text_id)) {}

private:
    void ShowFields() override {
        dlg_Edit({"X", 11, 9}, &x_, NUMBER);
        dlg_SameLine();
        dlg_Edit({"Y", 9, 9}, &y_, NUMBER);
        dlg_Edit(TEXT_LABEL, &id_, TEXT_ID);
    }
    bool Store() override {
        event_.x = static_cast<float>(cineed_ToInt(x_));
        event_.y = static_cast<float>(cineed_ToInt(y_));
        event_.SetText(id_);
        return true;
    }

    CineEventTeletype& event_;
    std::string x_, y_, id_;
};

class TextFadeDialog : public CineEventDialog {
public:
    explicit TextFadeDialog(CineEventTextFade& event)
        : CineEventDialog(event), event_(event), fadeIn_(cineed_ShowTime(event.box.fade_in_ticks)),
          fadeOut_(cineed_ShowTime(event.box.fade_out_ticks)), font_(event.box.font), id_(ShownId(event.text_id)) {
        const float values[] = {event.box.x, event.box.y, event.box.width, event.box.height};
        for (int i = 0; i < 4; ++i) place_[i] = text_Format("%.0f", values[i]);
        render_last = event.flags & CINE_RENDER_LAST;
    }

private:
    void ShowFields() override {
        static constexpr DialogChoice FONTS[] = {{"Game Hud", CINE_FONT_HUD},
                                                 {"Game Console", CINE_FONT_CONSOLE},
                                                 {"Game Console Lg", CINE_FONT_CONSOLE_LARGE},
                                                 {"Courier New Bold", 0}};
        static constexpr FieldLabel PLACE[] = {{"X", 11, 9}, {"Y", 9, 9}, {"Width", 11, 9}, {"Height", 9, 9}};
        dlg_Edit({"Fade In", 11, 9}, &fadeIn_, NUMBER);
        dlg_SameLine();
        dlg_Edit({"Fade Out", 9, 9}, &fadeOut_, NUMBER);
        for (int i = 0; i < 4; ++i) {
            if (i % 2) dlg_SameLine();
            dlg_Edit(PLACE[i], &place_[i], NUMBER);
        }
        dlg_Combo({"Font", 11, 20}, &font_, FONTS);
        dlg_SameLine();
        dlg_CheckBox("Render In Front", &render_last);
        dlg_Edit(TEXT_LABEL, &id_, TEXT_ID);
    }
    bool Store() override {
        auto value = [this](int i) { return static_cast<float>(cineed_ToInt(place_[i])); };
        event_.box = {value(0), value(1),         font_, cineed_ReadTime(fadeIn_), cineed_ReadTime(fadeOut_), value(2),
                      value(3), event_.box.colour};
        event_.SetText(id_);
        return true;
    }

    CineEventTextFade& event_;
    std::string fadeIn_, fadeOut_, place_[4];
    int font_;
    std::string id_;
};

// --- The table of kinds

template <typename Dialog, typename Event> std::unique_ptr<CineEventDialog> Make(CineEvent& event) {
    return std::make_unique<Dialog>(static_cast<Event&>(event));
}

// New events begin where the editor stands.
struct EventKind {
    CineEventType type;
    const char *name, *title;
    CineEvent* (*create)(int start);
    std::unique_ptr<CineEventDialog> (*dialog)(CineEvent& event);
};

CineEvent* NewCamera(int start) {
    FixedPose view = cineed_GetCameraView();
    return new CineEventMoveCamera(start, 62, {.from = view, .to = view}, 0);
}

constexpr EventKind KINDS[] = {
    {CINE_IMAGE_FADE, "Image Fade", "Edit Image Fade",
     [](int start) -> CineEvent* {
         return new CineEventImageFade(start, 62, "", CINE_FADE_IN, /*pause=*/62, CINE_SOURCE_IMAGE, /*rgb=*/0, 0);
     },
     Make<ImageFadeDialog, CineEventImageFade>},
    {CINE_LETTERBOX, "Letterbox", "Edit Letterbox Fade",
     [](int start) -> CineEvent* { return new CineEventLetterbox(start, 62, CINE_FADE_IN, 0); },
     Make<LetterboxDialog, CineEventLetterbox>},
    {CINE_MOVE_CAMERA, "Move Camera", "Edit Move Camera", NewCamera, cineed_MakeCameraDialog},
    {CINE_EDIT_FADE, "Edit Fade", "Edit Fade",
     [](int start) -> CineEvent* { return new CineEventEditFade(start, 62, 1, 2, 0); },
     Make<EditFadeDialog, CineEventEditFade>},
    {CINE_TELETYPE, "Teletype", "Edit Teletype",
     [](int start) -> CineEvent* { return new CineEventTeletype(start, 372, "", 40, 600, /*fontSlot=*/0, 0); },
     Make<TeletypeDialog, CineEventTeletype>},
    {CINE_CHAPTER_MARKER, "Chapter Mark", "Edit Chapter Marker",
     [](int start) -> CineEvent* { return new CineEventChapterMarker(start, 31, 0); },
     Make<ChapterMarkerDialog, CineEvent>},
    {CINE_TEXT_FADE, "Text Fade", "Edit TextFade",
     [](int start) -> CineEvent* {
         return new CineEventTextFade(start, 372, "", {512, 120, /*font=*/0, 62, 62, 0, 0}, 0);
     },
     Make<TextFadeDialog, CineEventTextFade>},
};

const EventKind* FindKind(CineEventType type) {
    if (type == CINE_CACHE_CAMERA) type = CINE_MOVE_CAMERA;   // the same, read from a file
    auto kind = std::ranges::find(KINDS, type, &EventKind::type);
    return kind == std::end(KINDS) ? nullptr : kind;
}

void Insert(const EventKind& kind) {
    CineEvent* event = kind.create(cine_Player.editor_tick);
    cineed_OpenEditDialog(event, [event](bool wanted) {
        if (!wanted) cine_DeleteEvent(event);
    });
}

}   // namespace

const char* cineed_GetTypeName(CineEventType type) {
    const EventKind* kind = FindKind(type);
    return kind ? kind->name : "";
}

void cineed_OpenEditDialog(CineEvent* event, const std::function<void(bool changed)>& done) {
    const EventKind* kind = FindKind(event->GetTypeId());
    if (!kind) return;
    std::shared_ptr<CineEventDialog> dialog = kind->dialog(*event);
    dlg_OpenModal(kind->title, [=] { return dialog->Show(done); });
}

void cineed_OpenInsertDialog() {
    dlg_OpenModal("Insert Event", [chosen = &KINDS[0]]() mutable {
        static constexpr ListColumn COLUMNS[] = {{"Event", 36}};
        dlg_Text("Select the type of Event you want to insert:");
        bool inserts = false;
        dlg_BeginList(COLUMNS, std::size(KINDS));
        for (const EventKind& kind : KINDS) {
            ListClick click = dlg_ListRow({kind.name}, &kind == chosen);
            if (click != LIST_NONE) chosen = &kind;
            inserts |= click == LIST_DOUBLE_CLICK;
        }
        dlg_EndList();
        inserts |= dlg_Button("OK", BUTTON_ON_ENTER);
        dlg_SameLine();
        bool cancelled = dlg_Button("Cancel", BUTTON_ON_ESCAPE);
        if (inserts) Insert(*chosen);
        return inserts || cancelled ? DIALOG_ENDS : DIALOG_STAYS;
    });
}
