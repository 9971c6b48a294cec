#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows curveRows()
{
    return {
        TwinRow("Nolicv3", {}, allCodes(), 0, {"Asa", 1600.0}),
        TwinRow("InvertedNolicv3", {}, allCodes(), 0, {"Asa", 400.0}),
    };
}

}
