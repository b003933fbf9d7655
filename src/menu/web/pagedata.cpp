// Reads the pages of the online service: documents like web pages that hold no mark-up of menus, only data for a
// template. Twelve tags count, and each is also meant by any beginning of its name; all else is passed over.
//
//   <TITLE>Lobby</TITLE> <META HTTP-EQUIV=REFRESH CONTENT="30;URL=/lobby.html"> <WL3_TEMPLATE FILE="lobby.mnx">
//   <WL3_SUBST NAME="@NEWS@">Any text</WL3_SUBST>             what a placeholder of the template stands for
//   <WL3_GLOBAL NAME="NEWS">Any text</WL3_GLOBAL>             a variable of the menus
//   <WL3_FORM VALUE=1><FORM NAME=LOGIN ACTION="/login"><INPUT NAME=ID VALUE=7></FORM></WL3_FORM>
//   <WL3_DEFINE NAME="@TO@" SOURCE=LOGIN>                     a form's ACTION, or an input's VALUE
//   <WL3_COND NAME="@WHO@" IF="EXISTS NEWS" THEN=a ELSE=b>    has an earlier tag that NAME?
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/factory.h"
#include "menu/web/client.h"
#include <algorithm>
#include <charconv>
#include <set>
#include <utility>

static constexpr size_t PAGE_MOST_BYTES = 1 << 20, PAGE_MOST_INPUTS = 1000, LONGEST_REFRESH_ADDRESS = 1023;
static constexpr std::string_view BLANKS = " \t\r\n", BLANKS_AND_QUOTES = " \t\r\n\"'";

enum PageTagId {
    TAG_META,
    TAG_TITLE,
    TAG_FORM,
    TAG_TEMPLATE,
    TAG_SUBST,
    TAG_FORM_DATA,
    TAG_DEFINE,
    TAG_COND,
    TAG_GLOBAL,
    TAG_INPUT,
    TAG_BREAK,
    TAG_PARAGRAPH,
    TAG_COUNT,
};

// In the order in which a tag's name is looked for.
static constexpr std::string_view TAG_NAMES[TAG_COUNT] = {
    "META",       "TITLE",    "FORM",       "WL3_TEMPLATE", "WL3_SUBST", "WL3_FORM",
    "WL3_DEFINE", "WL3_COND", "WL3_GLOBAL", "INPUT",        "BR",        "P",
};

static constexpr struct {
    std::string_view name;
    int code;
} ENTITIES[] = {
    {"Agrave;", 192}, {"Aacute;", 193}, {"Acirc;", 194},  {"Atilde;", 195}, {"Auml;", 196},   {"Aring;", 197},
    {"AElig;", 198},  {"Ccedil;", 199}, {"Egrave;", 200}, {"Eacute;", 201}, {"Ecirc;", 202},  {"Euml;", 203},
    {"ETH;", 208},    {"Igrave;", 204}, {"Iacute;", 205}, {"Icirc;", 206},  {"Iuml;", 207},   {"Ntilde;", 209},
    {"Ograve;", 210}, {"Oacute;", 211}, {"Ocirc;", 212},  {"Otilde;", 213}, {"Ouml;", 214},   {"Oslash;", 216},
    {"Ugrave;", 217}, {"Uacute;", 218}, {"Ucirc;", 219},  {"Uuml;", 220},   {"Yacute;", 221}, {"THORN;", 222},
    {"szlig;", 223},  {"agrave;", 224}, {"aacute;", 225}, {"acirc;", 226},  {"atilde;", 227}, {"auml;", 228},
    {"aring;", 229},  {"aelig;", 230},  {"ccedil;", 231}, {"egrave;", 232}, {"eacute;", 233}, {"ecirc;", 234},
    {"euml;", 235},   {"eth;", 240},    {"igrave;", 236}, {"iacute;", 237}, {"icirc;", 238},  {"iuml;", 239},
    {"ntilde;", 241}, {"ograve;", 242}, {"oacute;", 243}, {"ocirc;", 244},  {"otilde;", 245}, {"ouml;", 246},
    {"oslash;", 248}, {"ugrave;", 249}, {"uacute;", 250}, {"ucirc;", 251},  {"uuml;", 252},   {"yacute;", 253},
    {"yuml;", 255},   {"thorn;", 254},  {"raquo;", 187},  {"laquo;", 171},
};
static constexpr struct {
    std::string_view name;
    char character;
} ENTITIES_IN_ANY_CASE[] = {{"quot;", '"'},    {"amp;", '&'},    {"lt;", '<'},  {"gt;", '>'},
                            {"copy;", '\xA9'}, {"reg;", '\xAE'}, {"nbsp;", ' '}};

namespace {

// What stands behind the "&" of a character reference. Length 0: it is none.
struct Reference {
    char character;
    size_t length = 0;
};

using Attributes = std::vector<MenuVariable>;

// Of two attributes with one name, the one written last counts.
std::optional<std::string> Find(const Attributes& attributes, std::string_view name) {
    for (auto at = attributes.rbegin(); at != attributes.rend(); ++at)
        if (name_Same(at->name, name)) return at->value;
    return std::nullopt;
}

class PageParser {
public:
    explicit PageParser(std::string_view page) : page_(page) {}
    bool Parse(PageBlocks* result);

private:
    struct Tag {
        PageTagId id;
        std::optional<std::string> name, text;
    };
    struct Form {
        PageForm data;
        std::optional<std::string> name, action;
    };

    bool AtEnd() const { return at_ >= page_.size(); }
    void Skip(std::string_view characters) { at_ = std::min(page_.find_first_not_of(characters, at_), page_.size()); }
    std::string_view TakeUntil(std::string_view characters);
    Reference ReadReference() const;
    Attributes ReadAttributes();
    void ReadTag();
    void OpenTag(PageTagId id, const Attributes& attributes);
    void CloseTag(PageTagId id);
    void ReadRefresh(const Attributes& attributes);
    Form* FindForm();
    std::optional<std::string> FindSource(std::string_view source) const;

    std::string_view page_;
    size_t at_ = 0;
    std::string collected_;
    std::vector<Tag> tags_;
    std::vector<size_t> open_[TAG_COUNT];   // indexes of the tags that are not yet closed
    std::set<std::string, NameOrder> names_;
    std::vector<Form> forms_;   // oldest first
    size_t inputs_ = 0;
    int form_ = -1;   // outside WL3_FORM
    PageBlocks blocks_;
};

std::string_view PageParser::TakeUntil(std::string_view characters) {
    const size_t from = at_;
    at_ = std::min(page_.find_first_of(characters, at_), page_.size());
    return page_.substr(from, at_ - from);
}

Reference PageParser::ReadReference() const {
    const std::string_view rest = page_.substr(at_);
    if (rest.starts_with('#')) {
        unsigned code = 0;
        const char* end = std::from_chars(rest.data() + 1, rest.data() + rest.size(), code).ptr;
        const auto length = static_cast<size_t>(end - rest.data());
        const bool isByte = code > 0 && code < 256 && length < rest.size() && *end == ';';
        return isByte ? Reference{static_cast<char>(code), length + 1} : Reference{};
    }
    for (const auto& [name, character] : ENTITIES_IN_ANY_CASE)
        if (name_Begins(rest, name)) return {character, name.size()};
    for (const auto& [name, code] : ENTITIES)
        if (rest.starts_with(name)) return {static_cast<char>(code), name.size()};
    return {};
}

Attributes PageParser::ReadAttributes() {
    Attributes attributes;
    for (Skip(BLANKS);; Skip(BLANKS_AND_QUOTES)) {
        const size_t from = at_;
        auto isOfName = [](char c) {
            return (name_Lower(c) >= 'a' && name_Lower(c) <= 'z') || (c >= '0' && c <= '9') || c == '-';
        };
        while (!AtEnd() && isOfName(page_[at_])) ++at_;
        if (at_ == from) return attributes;
        attributes.push_back({std::string(page_.substr(from, at_ - from)), ""});
        MenuVariable& attribute = attributes.back();
        if (AtEnd() || page_[at_] != '=') continue;
        ++at_;
        Skip(BLANKS);
        const std::string_view quote = page_.substr(at_, 1);
        if (quote == "\"" || quote == "'") {
            ++at_;
            attribute.value = TakeUntil(quote);
        } else {
            attribute.value = TakeUntil(" \t\r\n>");
        }
    }
}

// CONTENT="30;URL=/lobby.html"
void PageParser::ReadRefresh(const Attributes& attributes) {
    const std::optional<std::string> content = Find(attributes, "CONTENT");
    if (!content || !name_Same(Find(attributes, "HTTP-EQUIV").value_or(""), "REFRESH")) return;
    blocks_.refresh_seconds = mnu_ParseNumber(*content);
    blocks_.refresh_address.clear();
    for (size_t at = content->find(';'); at < content->size(); ++at) {
        std::string_view address = std::string_view(*content).substr(at);
        if (!name_Begins(address, "URL=")) continue;
        address.remove_prefix(4);
        if (address.starts_with('"') || address.starts_with('\'')) address.remove_prefix(1);
        blocks_.refresh_address = address.substr(0, std::min(address.find_first_of("\"'"), LONGEST_REFRESH_ADDRESS));
        return;
    }
}

PageParser::Form* PageParser::FindForm() {
    auto found = std::ranges::find_if(forms_, [this](const Form& form) { return form.data.index == form_; });
    return found == forms_.end() ? nullptr : &*found;
}

// The newest form that has the name, or an input of that name, decides.
std::optional<std::string> PageParser::FindSource(std::string_view source) const {
    for (auto form = forms_.rbegin(); form != forms_.rend(); ++form) {
        if (form->name && name_Same(*form->name, source)) return form->action;
        if (auto value = Find(form->data.inputs, source)) return value;
    }
    return std::nullopt;
}

void PageParser::OpenTag(PageTagId id, const Attributes& attributes) {
    Tag tag{id, Find(attributes, "NAME"), std::nullopt};
    switch (id) {
    case TAG_META:
        ReadRefresh(attributes);
        break;
    case TAG_TITLE:
    case TAG_SUBST:
    case TAG_GLOBAL:
        collected_.clear();
        break;
    case TAG_TEMPLATE:
        blocks_.template_file = Find(attributes, "FILE").value_or("");
        break;
    case TAG_FORM_DATA:
        if (auto value = Find(attributes, "VALUE")) form_ = mnu_ParseNumber(*value);
        break;
    case TAG_FORM:
        if (form_ < 0 || FindForm() || ++inputs_ > PAGE_MOST_INPUTS) break;
        forms_.push_back({{.index = form_}, tag.name, Find(attributes, "ACTION")});
        break;
    case TAG_INPUT:
        if (form_ < 0 || ++inputs_ > PAGE_MOST_INPUTS) break;
        if (!FindForm()) forms_.push_back({{.index = form_}, std::nullopt, std::nullopt});
        FindForm()->data.inputs.push_back({tag.name.value_or(""), Find(attributes, "VALUE").value_or("")});
        break;
    case TAG_DEFINE:
        if (auto source = Find(attributes, "SOURCE")) tag.text = FindSource(*source);
        break;
    case TAG_COND: {
        constexpr std::string_view TEST = "EXISTS ";
        const std::string condition = Find(attributes, "IF").value_or("");
        const bool exists = name_Begins(condition, TEST.substr(0, 6)) && condition.size() > TEST.size() &&
                            names_.contains(condition.substr(TEST.size()));
        tag.text = Find(attributes, exists ? "THEN" : "ELSE");
        break;
    }
    case TAG_BREAK:
    case TAG_PARAGRAPH:
    case TAG_COUNT:
        break;
    }
    if (tag.name) names_.insert(*tag.name);
    open_[id].push_back(tags_.size());
    tags_.push_back(std::move(tag));
}

void PageParser::CloseTag(PageTagId id) {
    if (open_[id].empty()) return;
    Tag& tag = tags_[open_[id].back()];
    open_[id].pop_back();
    if (id == TAG_TITLE || id == TAG_SUBST || id == TAG_GLOBAL) tag.text = std::exchange(collected_, {});
    if (id == TAG_FORM_DATA) form_ = -1;
}

// Behind the "<".
void PageParser::ReadTag() {
    Skip(BLANKS);
    const bool closes = page_.substr(at_).starts_with('/');
    if (closes) ++at_;
    Skip(BLANKS);
    const std::string_view name = TakeUntil(" \t\r\n!>");
    auto row = std::ranges::find_if(TAG_NAMES, [&](std::string_view each) { return name_Begins(each, name); });
    if (row != std::end(TAG_NAMES)) {
        const auto id = static_cast<PageTagId>(row - TAG_NAMES);
        closes ? CloseTag(id) : OpenTag(id, ReadAttributes());
    }
    TakeUntil(">");
    ++at_;
}

bool PageParser::Parse(PageBlocks* result) {
    while (!AtEnd()) {
        const char character = page_[at_++];
        if (character == '<') {
            ReadTag();
        } else if (const Reference found = character == '&' ? ReadReference() : Reference{}; found.length) {
            collected_ += found.character;
            at_ += found.length;
        } else {
            collected_ += character;
        }
    }
    for (Tag& tag : tags_) {
        if (tag.id == TAG_TITLE && tag.text) blocks_.title = *tag.text;
        if (!tag.name || !tag.text) continue;
        if (tag.id == TAG_GLOBAL) blocks_.globals.push_back({*tag.name, *tag.text});
        if (tag.id == TAG_SUBST || tag.id == TAG_DEFINE || tag.id == TAG_COND)
            blocks_.substitutions.push_back({*tag.name, *tag.text});
    }
    // Those who fill templates expect the newest first.
    std::ranges::reverse(forms_);
    for (Form& form : forms_) {
        std::ranges::reverse(form.data.inputs);
        blocks_.forms.push_back(std::move(form.data));
    }
    *result = std::move(blocks_);
    return true;
}

}   // namespace

bool web_ParsePage(std::string_view data, PageBlocks* page) {
    if (data.size() <= PAGE_MOST_BYTES) return PageParser(data).Parse(page);
    mnu_ReportFault("a page of the online service is larger than 1 MB");
    return false;
}
