// The editor's modal dialogs: one to insert an event, one for each kind of event that can be edited.
#pragma once
#include "cine/event.h"
#include "platform/dialogs/dialogs.h"
#include <functional>
#include <memory>
#include <string>

void cineed_OpenInsertDialog();
// `done` hears whether the event was changed. Nothing for an event that has no dialog.
void cineed_OpenEditDialog(CineEvent* event, const std::function<void(bool changed)>& done);
const char* cineed_GetTypeName(CineEventType type);   // "" for those without a dialog

// What the dialogs of all kinds share: start, duration and end, notes, OK and Cancel.
class CineEventDialog {
public:
    explicit CineEventDialog(CineEvent& event);
    virtual ~CineEventDialog() = default;
    CineEventDialog(const CineEventDialog&) = delete;
    CineEventDialog& operator=(const CineEventDialog&) = delete;
    bool Show(const std::function<void(bool changed)>& done);

protected:
    virtual void ShowFields() = 0;
    virtual bool Store() = 0;   // into the event. False: something is wrong, and the dialog has said so
    virtual bool HasFixedLength() const { return false; }
    bool render_last = false;   // only what is set here stays set

private:
    void ShowTimes();

    CineEvent& event_;
    std::string start_, duration_, end_, notes_;
};

inline constexpr DialogChoice cineed_Cameras[] = {{"0", 0}, {"1", 1}, {"2", 2}, {"3", 3}};
std::unique_ptr<CineEventDialog> cineed_MakeCameraDialog(CineEvent& event);

// Numbers in fields. What is no number counts as 0.
int cineed_ToInt(const std::string& text);
double cineed_ToNumber(const std::string& text, double most);   // -most to most
// Times, in ticks or as the author has chosen to see them.
std::string cineed_ShowTime(int ticks);
int cineed_ReadTime(const std::string& text);
