#include "world/objects/services.h"
#include "core/text/names.h"

GameRules game_Rules;
PersonDcb* player_Local;
WorldServices world_Services;

bool model_GetUserpoint(const GpmModel* model, int number, ModelPoint* out) {
    return model && number > 0 && world_Services.get_userpoint && world_Services.get_userpoint(model, number - 1, out);
}

int model_FindUserpoint(const GpmModel* model, const char* name) {
    if (!name[0]) return 0;
    ModelPoint point;
    for (int n = 1; model_GetUserpoint(model, n, &point); ++n)
        if (name_Same(point.name, name)) return n;
    return 0;
}
