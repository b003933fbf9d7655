#include "maker.h"

const std::vector<ConverterRow> CONVERTERS = {
    {"text/*.txt", make_StringTable},
    {"*.fx", make_Effect},
};
