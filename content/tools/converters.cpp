#include "maker.h"

const std::vector<ConverterRow> CONVERTERS = {
    {"text/*.txt", make_StringTable},
    {"charattr.def", make_Config},
    {"*.fx", make_Effect},
    {"terrain/*.island", make_Island},
};
