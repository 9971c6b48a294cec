#include "api/settings/DeBayeringModes.h"

namespace KovaRawPrivate
{

using namespace KovaRaw;

const DeBayeringModeRules* deBayeringModeRules(DeBayeringMode mode)
{
    // clang-format off
    static constexpr DeBayeringModeRules modes[] = {
        // mode                    text        family                method             openClMethod
        {KOVARAW_DEBAYER_QEN_1_HW, "QEN-1 HW", DebayerFamily::Plain, "Zarn1",           "Zarn1"},
        {KOVARAW_DEBAYER_QEN_2_SW, "QEN-2 SW", DebayerFamily::Pqx,   "PQX-KOVA-mix-1B", "PQX-1"},
        {KOVARAW_DEBAYER_QEN_3_HW, "QEN-3 HW", DebayerFamily::Qen,   "QEN-HW-SM",       "QEN-HW"},
        {KOVARAW_DEBAYER_QEN_3_SW, "QEN-3 SW", DebayerFamily::Qen,   "QEN-3",           "QEN-3"},
        {linearDeBayering,         nullptr,    DebayerFamily::Plain, "Linear-SM",       "linear"},
    };
    // clang-format on
    for (const DeBayeringModeRules& rules : modes)
        if (rules.mode == mode)
            return &rules;
    return nullptr;
}

}
