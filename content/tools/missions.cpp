#include "core/text/ascii.h"
#include "maker.h"
#include "missions/bms.h"
#include "missions/markup.h"
#include "world/objects/items/itemfile.h"
#include "worldrender/terrain/ground.h"

// A mark-up mission is packed as it is and, under the same name, as a ".bms".
void make_Mission(const MakeSource& source, MakeContent* content) {
    Bytes items = make_Read({"world/items.def", source.file.parent_path() / "items.def"});
    itm_ParseText({reinterpret_cast<const char*>(items.data()), items.size()}, "items.def");

    Bytes text = make_WindowsText(make_ReadLines(source));
    MarkupMission mission;
    if (markup_Read(text, &mission) != 0) make_Fail(source, 0, "not a mark-up mission");
    content->Add(source, source.Stem() + ".bms", bms_Write(markup_ToMission(mission, polytrn_GetGroundHeight)));
    content->Add(source, source.Stem() + ".npj", text);
}
