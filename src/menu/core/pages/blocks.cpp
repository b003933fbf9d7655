#include "menu/core/pages/blocks.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/core/factory.h"
#include <algorithm>

static constexpr size_t NONE = std::string_view::npos;
static constexpr std::string_view BLANKS = " \t\r\n";

// Each placeholder is searched in all the text, which must not take seconds.
static constexpr size_t MOST_BYTES_SEARCHED = 64 * TEMPLATE_MOST_BYTES;

static bool Refuse(int line, std::string_view what) {
    if (PageBuild* build = PageBuild::Current()) build->line = line;
    mnu_ReportFault(what);
    return false;
}

const std::string* MenuPageBlock::FindHeader(std::string_view name) const {
    for (const MenuVariable& header : headers)
        if (name_Same(header.name, name)) return &header.value;
    return nullptr;
}

namespace {

struct BlockReader {
    std::string_view rest;
    int line = 1;
    size_t headers = 0;

    std::string_view TakeTo(size_t position) {
        std::string_view taken = rest.substr(0, position);
        line += static_cast<int>(std::count(taken.begin(), taken.end(), '\n'));
        rest.remove_prefix(taken.size());
        return taken;
    }
    void Skip(std::string_view characters) { TakeTo(rest.find_first_not_of(characters)); }

    MenuVariable TakeHeader() {
        Skip(":");
        std::string_view name = TakeTo(rest.find(':'));
        TakeTo(1);
        Skip(BLANKS);
        return {std::string(name), std::string(TakeTo(rest.find_first_of(BLANKS)))};
    }

    // From behind the "{". False: the text ends first.
    bool TakeBlock(MenuPageBlock* block) {
        for (Skip(BLANKS); !rest.empty() && rest[0] != '<' && rest[0] != '}'; Skip(BLANKS)) {
            block->headers.push_back(TakeHeader());
            ++headers;
        }
        std::reverse(block->headers.begin(), block->headers.end());
        block->line = line;
        block->body = TakeTo(rest.find('}'));
        return !TakeTo(1).empty();
    }
};

}   // namespace

bool mnu_ParseBlocks(std::string_view text, std::vector<MenuPageBlock>* blocks) {
    if (text.size() > TEMPLATE_MOST_BYTES) return Refuse(1, "the template is larger than 1 MB");
    BlockReader reader{text.substr(0, text.find('\0'))};
    for (;;) {
        reader.TakeTo(reader.rest.find('{'));
        if (reader.TakeTo(1).empty()) return true;
        const int firstLine = reader.line;
        MenuPageBlock block;
        if (!reader.TakeBlock(&block)) return Refuse(firstLine, "a block without an end");
        if (reader.headers > TEMPLATE_MOST_HEADERS) return Refuse(firstLine, "too many headers");
        if (!block.headers.empty()) blocks->push_back(std::move(block));
    }
}

// A form's inputs become hidden windows, which post their values with it.
static MenuSubstitution FormSubstitution(const PageForm& form) {
    MenuSubstitution substitution{text_Format("@WL3_FORM_%1d@", form.index), ""};
    for (const MenuVariable& input : form.inputs)
        substitution.text += "<WINDOW type=\"static\" name=\"" + input.name + "\" form=\"" +
                             std::to_string(form.index) + "\" HIDDEN><STRING>" + input.value + "</STRING></WINDOW>";
    return substitution;
}

// False as soon as the text has passed the size.
static bool Replace(const MenuSubstitution& substitution, size_t mostBytes, std::string* text) {
    std::string_view rest = *text;
    size_t found = rest.find(substitution.placeholder);
    if (found == NONE) return true;
    std::string result;
    for (; found != NONE && result.size() <= mostBytes; found = rest.find(substitution.placeholder)) {
        result.append(rest.substr(0, found)).append(substitution.text);
        rest.remove_prefix(found + substitution.placeholder.size());
    }
    *text = std::move(result.append(rest));
    return text->size() <= mostBytes;
}

bool mnu_FillBlocks(const PageBlocks& page, std::vector<MenuPageBlock>* blocks) {
    constexpr size_t LONGEST_PLACEHOLDER = 256;
    std::vector<MenuSubstitution> substitutions;
    for (auto form = page.forms.rbegin(); form != page.forms.rend(); ++form)
        if (!form->inputs.empty()) substitutions.push_back(FormSubstitution(*form));
    for (const MenuSubstitution& substitution : page.substitutions)
        if (!substitution.placeholder.empty() && substitution.placeholder.size() <= LONGEST_PLACEHOLDER)
            substitutions.push_back(substitution);

    size_t bytesLeft = TEMPLATE_MOST_BYTES, searched = 0;
    for (MenuPageBlock& block : *blocks) {
        for (const MenuSubstitution& substitution : substitutions) {
            searched += block.body.size() + 1;
            if (searched > MOST_BYTES_SEARCHED) return Refuse(block.line, "too many substitutions");
            if (!Replace(substitution, bytesLeft, &block.body)) break;
        }
        if (block.body.size() > bytesLeft) return Refuse(block.line, "the filled template is larger than 1 MB");
        bytesLeft -= block.body.size();
    }
    return true;
}
