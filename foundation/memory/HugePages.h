#pragma once

#include <cstddef>

namespace Kova::Memory
{

/// Asks the system to back a block that has not been touched yet with huge pages, as far as whole ones fit in. A pass
/// over an image then needs a few address translations in place of thousands. Only a hint: nothing fails.
void preferHugePages(void* block, std::size_t size);

}
