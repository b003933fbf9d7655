// The ready-made modal dialogs: messages, questions and the choice of a file.
#include "platform/dialogs/dialogs.h"
#include "platform/files/diskfile.h"
#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

// ---- Messages

void dlg_ShowMessage(const std::string& caption, const std::string& text) {
    // The text is captured by value, so the drawing function doesn't depend on the caller's
    // string. It returns DIALOG_STAYS until the button reports a press.
    dlg_OpenModal(caption, [text] {
        dlg_Text(text);
        bool read = dlg_Button("OK", BUTTON_ON_ENTER);
        return read ? DIALOG_ENDS : DIALOG_STAYS;
    });
}

// Enter goes to the button that enterMeans selects, and the other one gets no key. The callback
// runs once, just before the drawing function reports DIALOG_ENDS.
void dlg_Ask(const std::string& caption, const std::string& text, DialogAnswer enterMeans,
             const std::function<void(DialogAnswer answer)>& answered) {
    dlg_OpenModal(caption, [=] {
        dlg_Text(text);
        bool yes = dlg_Button("Yes", enterMeans == ANSWER_YES ? BUTTON_ON_ENTER : BUTTON_WITHOUT_KEY);
        dlg_SameLine();
        bool no = dlg_Button("No", enterMeans == ANSWER_NO ? BUTTON_ON_ENTER : BUTTON_WITHOUT_KEY);
        if (!yes && !no) return DIALOG_STAYS;
        answered(yes ? ANSWER_YES : ANSWER_NO);
        return DIALOG_ENDS;
    });
}

// ---- Files

namespace {

constexpr size_t LONGEST_PATH = 255;

// The state of one file dialog between calls of Show. entries_ is a snapshot of the folder, so
// whatever changes folder_ or filter_ must call Read again.
class FileDialog {
public:
    FileDialog(const FileQuestion& question, std::function<void(const std::string&)> chosen)
        : name_(question.name), button_(question.button), chosen_(std::move(chosen)) {
        for (const FileFilter& filter : question.filters) {
            // The number stored with a choice is its index in patterns_, so both lists must grow
            // together.
            names_.push_back({filter.name, static_cast<int>(names_.size())});
            patterns_.push_back(filter.pattern);
        }
        // Comes last because Read already uses patterns_[0]; a question therefore needs at least
        // one filter.
        Read();
    }
    bool Show();

private:
    void Read();
    void Enter(const std::string& folder);
    void ShowEntries();
    bool Choose();

    // folder_ is either empty or ends in "/", so a name or pattern can simply be appended.
    std::string folder_, name_;   // "": the program's own folder
    const char* button_;
    int filter_ = 0;
    std::vector<DialogChoice> names_;
    // Only the pointers are kept, so the pattern strings must outlive the dialog.
    std::vector<const char*> patterns_;
    std::vector<DiskEntry> entries_;
    std::string problem_;
    bool opened_ = false;   // by a double click
    std::function<void(const std::string&)> chosen_;
};

// The folder above, folders, and the files that the filter lets through.
void FileDialog::Read() {
    // Two passes follow: folders are listed whatever the filter says, then files by the chosen
    // pattern. Hidden folders are dropped, hidden files are not.
    entries_ = {{.name = "..", .folder = true}};
    for (DiskEntry& entry : disk_List(folder_ + "*.*"))
        if (entry.folder && !entry.hidden) entries_.push_back(entry);
    for (DiskEntry& entry : disk_List(folder_ + patterns_[static_cast<size_t>(filter_)]))
        if (!entry.folder) entries_.push_back(entry);
}

void FileDialog::Enter(const std::string& folder) {
    // ".." shortens the path only while there is a named folder to leave. From "" or "../" it has
    // to be appended, giving "../" or "../../".
    bool leaves = folder == ".." && !folder_.empty() && !folder_.ends_with("../");
    if (leaves)
        folder_.erase(folder_.find_last_of('/', folder_.size() - 2) + 1);
    else
        folder_ += folder + "/";
    Read();
}

void FileDialog::ShowEntries() {
    static constexpr ListColumn COLUMNS[] = {{"Name", 44}, {"Size", 10}};
    // Entering is put off until the list is done, because Enter refills entries_ and would
    // invalidate the loop over it.
    std::string entered;
    dlg_BeginList(COLUMNS, /*rows=*/12);
    for (const DiskEntry& entry : entries_) {
        ListClick click =
            dlg_ListRow({entry.folder ? entry.name + "/" : entry.name, entry.folder ? "" : std::to_string(entry.size)},
                        !entry.folder && entry.name == name_);
        if (click == LIST_NONE) continue;
        if (!entry.folder)
            name_ = entry.name;
        else if (click == LIST_DOUBLE_CLICK)
            entered = entry.name;
        opened_ = !entry.folder && click == LIST_DOUBLE_CLICK;
    }
    dlg_EndList();
    if (!entered.empty()) Enter(entered);
}

// Reports the path only if it passes the checks. Otherwise problem_ holds the reason, which Show
// displays from its next call on.
bool FileDialog::Choose() {
    std::string path = folder_ + name_;
    DiskEntry found;
    bool isFolder = disk_Stat(path, &found) && found.folder;
    problem_ = name_.empty() || isFolder    ? "Please choose a file."
               : path.size() > LONGEST_PATH ? "This name is too long."
                                            : "";
    if (problem_.empty()) chosen_(path);
    return problem_.empty();
}

bool FileDialog::Show() {
    dlg_Text("Folder: ./" + folder_);
    ShowEntries();
    dlg_Edit({"File name:", 12, 42}, &name_, LONGEST_PATH);
    if (dlg_Combo({"Files of type:", 12, 42}, &filter_, names_)) Read();
    if (!problem_.empty()) dlg_Text(problem_);
    // A double click on a file counts as the button. The exchange clears the mark, so a refused
    // choice isn't tried again by itself.
    bool chosen = dlg_Button(button_, BUTTON_ON_ENTER) || std::exchange(opened_, false);
    dlg_SameLine();
    if (dlg_Button("Cancel", BUTTON_ON_ESCAPE)) {
        // An empty path tells the caller that nothing was chosen.
        chosen_("");
        return DIALOG_ENDS;
    }
    return chosen && Choose() ? DIALOG_ENDS : DIALOG_STAYS;
}

}   // namespace

void dlg_AskFile(const FileQuestion& question, std::function<void(const std::string& path)> chosen) {
    // Shared, so that copies of the lambda work on the same dialog state.
    auto dialog = std::make_shared<FileDialog>(question, std::move(chosen));
    dlg_OpenModal(question.title, [dialog] { return dialog->Show(); });
}
