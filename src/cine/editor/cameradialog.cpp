// The dialog of a camera's way: where it starts and ends, and what it is attached to there.
#include "cine/editor/dialogs.h"
#include "cine/events/cameras.h"
#include "cine/player.h"
#include "core/text/format.h"
#include "world/objects/dcb/pools.h"

namespace {

constexpr DialogChoice CURVES[] = {
    {"Linear", CINE_LINEAR}, {"Ease Out", CINE_EASE_OUT}, {"Ease In", CINE_EASE_IN}, {"S-curve", CINE_S_CURVE}};
constexpr DialogChoice POSITION_TYPES[] = {
    {"Set", CINE_POSITION_SET}, {"Relative", CINE_POSITION_RELATIVE}, {"Attached", CINE_POSITION_ATTACHED}};
constexpr DialogChoice ANGLE_TYPES[] = {
    {"Set", CINE_ANGLE_SET}, {"Linked", CINE_ANGLE_LINKED}, {"Target", CINE_ANGLE_TARGET}, {"Shaky", CINE_ANGLE_SHAKY}};

constexpr size_t NUMBER = 12;

// Three numbers in a row.
struct Triple {
    std::string text[3];

    void Show(const char* title, std::initializer_list<const char*> names) {
        std::string* field = text;
        for (const char* name : names) {
            if (field != text) dlg_SameLine();
            bool first = field == text;
            std::string label = first ? std::string(title) + "  " + name : name;
            dlg_Edit({label.c_str(), first ? 9.0f : 2.0f, 9}, field++, NUMBER);
        }
    }
    void Set(FixedVec v) {
        const Fixed values[] = {v.x, v.y, v.z};
        for (int i = 0; i < 3; ++i) text[i] = text_Format("%.3f", values[i] / 65536.0);
    }
    void Set(const CineAngles& a) {
        const Angle values[] = {a.yaw, a.pitch, a.roll};
        for (int i = 0; i < 3; ++i) text[i] = text_Format("%.1f", cine_ToDegrees(values[i]));
    }
    FixedVec ToVector() const {
        auto value = [this](int i) { return math_ToFixed(cineed_ToNumber(text[i], 32767)); };
        return {value(0), value(1), value(2)};
    }
    CineAngles ToAngles() const {
        auto value = [this](int i) {
            double turns = cineed_ToNumber(text[i], 1e6) / 360;
            return static_cast<Angle>(static_cast<int64_t>(turns * 4294967296.0));
        };
        return {value(0), value(1), value(2)};
    }
};

// The start or the end.
class CameraEnd {
public:
    CameraEnd(const char* name, const FixedPose& view, const CineAttachment& attachment)
        : name_(name), view_(view), attachment_(attachment) {
        bool set = attachment.position_type == CINE_POSITION_SET;
        place_.Set(set ? view.position : attachment.offset);
        bool shaky = attachment.angle_type == CINE_ANGLE_SHAKY;
        angles_.Set(shaky ? attachment.base : CineAngles{view.yaw, view.pitch, view.roll});
        offsets_.Set(attachment.angle_offset);
        positionSsn_ = std::to_string(attachment.position_ssn);
        angleSsn_ = std::to_string(attachment.angle_ssn);
    }
    void Show();
    bool Store(FixedPose* view, CineAttachment* attachment);

private:
    void ShowPosition();
    void ShowAngles();
    void UseCurrentPosition();
    void UseCurrentFacing();
    // Set and shaky; the others have an object's.
    bool HasOwnAngles() const {
        return attachment_.angle_type == CINE_ANGLE_SET || attachment_.angle_type == CINE_ANGLE_SHAKY;
    }

    const char* name_;   // "Starting"
    FixedPose view_;
    CineAttachment attachment_;
    std::string positionSsn_, angleSsn_;
    Triple place_, angles_, offsets_;
};

void CameraEnd::Show() {
    dlg_BeginGroup((std::string(name_) + " Orientation").c_str());
    ShowPosition();
    ShowAngles();
    dlg_EndGroup();
}

void CameraEnd::ShowPosition() {
    dlg_Combo({"Position Type", 13, 12}, &attachment_.position_type, POSITION_TYPES);
    dlg_SameLine();
    dlg_BeginDisabled(attachment_.position_type == CINE_POSITION_SET);
    dlg_Edit({"Object SSN", 11, 7}, &positionSsn_, NUMBER);
    dlg_EndDisabled();
    place_.Show("Offset", {"X", "Y", "Z"});
    if (dlg_Button("Use Current Position")) UseCurrentPosition();
}

void CameraEnd::ShowAngles() {
    dlg_Combo({"Angle Type", 13, 12}, &attachment_.angle_type, ANGLE_TYPES);
    bool isSet = attachment_.angle_type == CINE_ANGLE_SET, hasOwn = HasOwnAngles();
    dlg_SameLine();
    dlg_BeginDisabled(isSet);
    dlg_Edit({"Object SSN", 11, 7}, &angleSsn_, NUMBER);
    dlg_EndDisabled();
    dlg_BeginDisabled(!hasOwn);
    angles_.Show("Angle", {"Y", "P", "R"});
    dlg_EndDisabled();
    dlg_BeginDisabled(isSet);
    offsets_.Show("Offset", {"Y", "P", "R"});
    dlg_EndDisabled();
    if (dlg_Button("Use Current Facing")) UseCurrentFacing();
}

void ShowWrongSsn() {
    dlg_ShowMessage("Error", "An invalid Object SSN was entered!  If you feel you have received this message in error, "
                             "please check the number and try again.");
}

// What the player sees now.
void CameraEnd::UseCurrentPosition() {
    view_ = cine_GetPlayersView();
    if (attachment_.position_type == CINE_POSITION_SET) return place_.Set(view_.position);
    attachment_.position_ssn = cineed_ToInt(positionSsn_);
    if (!cine_AttachPositionAt(&attachment_, view_)) return ShowWrongSsn();
    place_.Set(attachment_.offset);
}

void CameraEnd::UseCurrentFacing() {
    view_ = cine_GetPlayersView();
    if (HasOwnAngles()) return angles_.Set(CineAngles{view_.yaw, view_.pitch, view_.roll});
    attachment_.angle_ssn = cineed_ToInt(angleSsn_);
    if (!cine_AttachAnglesAt(&attachment_, view_)) return ShowWrongSsn();
    offsets_.Set(attachment_.angle_offset);
}

bool IsObject(int ssn) { return ssn && dcb_FindBySsn(ssn); }

// False: a message says which number names no object.
bool CameraEnd::Store(FixedPose* view, CineAttachment* attachment) {
    CineAttachment& a = attachment_;
    a.position_ssn = cineed_ToInt(positionSsn_);
    a.angle_ssn = cineed_ToInt(angleSsn_);
    bool follows = a.position_type != CINE_POSITION_SET;
    const char* wrong = follows && !IsObject(a.position_ssn)        ? "Position"
                        : !HasOwnAngles() && !IsObject(a.angle_ssn) ? "Angle"
                                                                    : nullptr;
    if (wrong) {
        dlg_ShowMessage("Error", text_Format("The %s %s Object SSN is invalid", name_, wrong));
        return false;
    }
    (follows ? a.offset : view_.position) = place_.ToVector();
    CineAngles angles = angles_.ToAngles();
    if (HasOwnAngles()) a.base = angles;
    if (a.angle_type == CINE_ANGLE_SET)
        view_ = {view_.position, angles.yaw, angles.pitch, angles.roll};
    else
        a.angle_offset = offsets_.ToAngles();
    *view = view_;
    *attachment = a;
    return true;
}

class CameraDialog : public CineEventDialog {
public:
    explicit CameraDialog(CineEventCamera& event)
        : CineEventDialog(event), event_(event), camera_(event.move.camera), curve_(event.move.curve),
          start_("Starting", event.move.from, event.move.from_attachment),
          end_("Ending", event.move.to, event.move.to_attachment) {}

private:
    void ShowFields() override {
        dlg_Combo({"Camera Number", 14, 7}, &camera_, cineed_Cameras);
        dlg_SameLine();
        dlg_Combo({"Time Curve", 11, 12}, &curve_, CURVES);
        start_.Show();
        dlg_SameLine();
        end_.Show();
    }
    bool Store() override {
        CineCameraMove move = event_.move;
        move.camera = camera_;
        move.curve = curve_;
        if (!start_.Store(&move.from, &move.from_attachment) || !end_.Store(&move.to, &move.to_attachment))
            return false;
        event_.move = move;
        event_.current = move.from;
        return true;
    }

    CineEventCamera& event_;
    int camera_, curve_;
    CameraEnd start_, end_;
};

}   // namespace

std::unique_ptr<CineEventDialog> cineed_MakeCameraDialog(CineEvent& event) {
    return std::make_unique<CameraDialog>(static_cast<CineEventCamera&>(event));
}
