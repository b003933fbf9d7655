// The window factory: makes a window of the class that a WINDOW element's TYPE names, and knows which page is being
// built, so that faults can name file and line and the windows of a download are marked.
#pragma once
#include <string>
#include <string_view>

class _Window;
struct MarkupNode;

// Whose page it is. Whoever runs a web server writes a downloaded page: its windows get fewer rights than our own, and
// those of a stranger, whose server is none of the online service's, get the fewest (docs/menus.md).
struct PageOrigin {
    bool is_download = false;
    std::string site = {};   // "http://host:port" that has sent it, after all redirects; empty: nobody's

    bool IsStranger() const;                      // as things are now: the service's hosts can change
    bool Shares(const PageOrigin& other) const;   // each may read and change what the other has put up
};
inline const PageOrigin PAGE_LOCAL, PAGE_DOWNLOADED{.is_download = true};

inline constexpr int MENU_MOST_DEPTH = 64;        // windows within windows
inline constexpr int MENU_MOST_WINDOWS = 10000;   // of one page

// Lives on the stack while the windows of a page, or of a fragment of one, are made.
class PageBuild {
public:
    PageBuild(std::string_view fileName, const PageOrigin& pageOrigin, int firstLine = 1);
    ~PageBuild();
    PageBuild(const PageBuild&) = delete;
    PageBuild& operator=(const PageBuild&) = delete;

    static PageBuild* Current();   // null: none

    const std::string file;
    const PageOrigin origin;
    const int first_line;   // of a fragment in its template
    int line = 1;           // of the element that is being read
    int depth = 0, windows = 0;
    bool refused = false;   // a limit was passed: nothing more is made

private:
    PageBuild* outer_;
};

// One line in the log: "main.mnu, line 12: what". Outside a build only what.
void mnu_ReportFault(std::string_view what);
void mnu_ReportFault(const MarkupNode& element, std::string_view what);
void mnu_NoteElement(const MarkupNode& element);   // the line for faults that the caches report

// For a window that makes others out of elements that are no WINDOW. False: the page has too many.
bool mnu_CountPart(const MarkupNode& element);

// Null for an element without children or without TYPE. The parent owns the window; without one, the caller does.
_Window* CreateWindowByType(const MarkupNode& element, _Window* parent);
