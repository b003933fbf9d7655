// Bitmap fonts, drawn from the fonts of the machine that builds the content.
#include "gfx/text/fontpages.h"
#include "maker.h"
#include <sstream>

void make_Fonts(const MakeSource& source, MakeContent* content) {
    int number = 0;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::istringstream words(line);
        std::string file, style, face;
        int size = 0;
        if (!(words >> file) || file[0] == ';') continue;
        words >> size >> style >> std::ws;
        std::getline(words, face);
        if (face.empty() || (style != "plain" && style != "bold"))
            make_Fail(source, number, "a font is written FILE SIZE plain|bold FACE");
        FontPages font;
        if (!font_Rasterise(face, size, style == "bold" ? FONT_BOLD : FONT_PLAIN, &font))
            make_Fail(source, number, "no font file for %s; scripts/install.sh installs them", face.c_str());
        content->Add(source, file, font_WriteFNT0(font));
    }
}
