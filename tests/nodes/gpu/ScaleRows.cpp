#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows scaleRows()
{
    return {};
}

}
