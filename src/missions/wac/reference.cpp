#include "missions/wac/reference.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "missions/wac/language/vocabulary.h"
#include <algorithm>
#include <cstring>

// --- "help.wac"

static constexpr const char* STATEMENTS = R"(// WAC Quick Reference Help File

// WAC Flow Control (basic statements)
//  IF triggers THEN actions END
//  IF [ifname] triggers THEN actions END (optional named if)
//  IF triggers THEN actions ELSE actions END
//  IF triggers THEN actions ELSEIF triggers THEN actions END
//  PLOOP actions(player) END
//  GLOOP group actions(item) END
//  DOSEQ actions NEXT actions [NEXT actions..] END
//  DORND actions NEXT actions [NEXT actions..] END
//  IF triggers ENTER actions END (triggers on first true)
//  IF triggers LEAVE actions END (triggers after last true)

// WAC Compiler Commands
//  VAR variablename (declares a number variable, shows up on debug screen)
//  CHEAT cheatname (declares a server cheat variable, shows up on debug screen)
//  RUN filename (this includes the text from a file, good from command line)

// WAC Logic and Math (tests for inside IF statement)
//  Arithmatics ()+-*/%^
//  Booleans AND OR NOT < > <= >= == !=
//  Example: IF V1<12 THEN
//  Example: IF V1<12 AND V2<12 THEN
//  Note: this compiles to IF (V1<12) AND (V2<12) THEN

// WAC Assignment Var = Value
//  Example: V1 = 12
//  Example: V2 = V2+V3*4
//  Note: This compiles to V2+(V3*4)
)";

static std::string TypesOf(const WacKeyword& keyword, const char* separator) {
    std::string list;
    for (int i = 0; i < keyword.Count(); ++i) list += std::string(i ? separator : "") + wac_TypeNames[keyword.types[i]];
    return list;
}

static std::string Help() {
    static constexpr struct {
        uint8_t kind;
        const char* heading;
    } SECTIONS[] = {{KIND_TRIGGER, "// WAC Triggers (Things to do after IF statement)"},
                    {KIND_ACTION, "// WAC Actions (Things to do after THEN/ENTER/LEAVE statement)"},
                    {KIND_DEBUG, "// WAC Debug Commands (This also contains old stuff)"}};
    std::string text = STATEMENTS;
    for (const auto& section : SECTIONS) {
        text += std::string("\n") + section.heading + "\n\n";
        for (const WacKeyword& keyword : wac_Keywords())
            if (keyword.kind & section.kind)
                text += text_Format("//   %s (", keyword.name) + TypesOf(keyword, ", ") + ")\n";
    }
    return text;
}

// --- "events.xml", for the mission editor

int32_t wac_KeywordId(std::string_view name) {
    static constexpr int NAME_BYTES = 19;
    char bytes[NAME_BYTES] = {};
    name.copy(bytes, NAME_BYTES - 1);
    auto low = [&bytes](int k) { return static_cast<uint32_t>(bytes[k] & 31); };
    uint32_t id = low(4) ^ low(5) << 4;
    for (int k = 3; k >= 0; --k) id = id << 4 ^ low(k);
    id <<= 6;
    int last = NAME_BYTES - 1;
    while (last > 0 && !bytes[last]) --last;
    id ^= low(last);
    if (last > 0) id ^= low(last - 1) << 1;
    return static_cast<int32_t>(id ^ static_cast<uint32_t>(last & 7) << 3);
}

// `kind` without the bit of the triggers. What runs on clients stands in none of the lists.
static std::string List(const char* element, int id, const char* title, const char* row, uint8_t kind) {
    std::string text = text_Format(" <%s id=\"%d\">\n <NAME>%s</NAME>\n", element, id, title);
    for (const WacKeyword& keyword : wac_Keywords()) {
        if ((keyword.kind & ~KIND_TRIGGER) != kind) continue;
        text += text_Format("  <%s id=\"%d\"><NAME>%s</NAME><FORMAT>%s", row, wac_KeywordId(keyword.name), keyword.name,
                            keyword.name);
        for (int i = 0; i < keyword.Count(); ++i) text += text_Format(i ? ", %%%d" : " %%%d", i + 1);
        text += text_Format("</FORMAT><WAC>%s(", keyword.name) + TypesOf(keyword, ",") + ")</WAC></" + row + ">\n";
    }
    return text + " </" + element + ">\n";
}

static std::string Events() {
    return "<!-- TYPE id's must be unique for type level blocks -->\n"
           "<!-- id's must be unique for condition/action level blocks -->\n"
           "<EVENTS_RSRC>\n" +
           List("CONDITION_TYPE", 0, "Triggers", "CONDITION", 0) +
           List("ACTION_TYPE", 0, "Events", "ACTION", KIND_ACTION) +
           List("ACTION_TYPE", 1, "Debug", "ACTION", KIND_DEBUG) + "</EVENTS_RSRC>\n";
}

static bool Write(const char* name, std::string_view text, const char* notice) {
    if (!file_Replace(name, text)) return false;
    hud_AddChatMessage(notice, static_cast<int>(COLOUR_WHITE), LOG_TICKS);
    return true;
}

int wac_WriteHelpFiles() {
    return Write("help.wac", Help(), "Current Help.wac file saved") &&
           Write("events.xml", Events(), "Current events.xml file saved");
}
