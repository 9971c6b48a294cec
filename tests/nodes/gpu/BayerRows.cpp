#include "nodes/gpu/TwinRow.h"

namespace Kova::test
{

TwinRows bayerRows()
{
    return {};
}

}
