/*
 * Numbers the storage records and prints them.
 */
#include "ostra/ManagedStorage.h"

#include "foundation/Text.h"

#include <atomic>
#include <cstdio>
#include <typeinfo>

#include <boost/core/demangle.hpp>

namespace ostra
{

ostraManagedStorage::ostraManagedStorage()
{
    static std::atomic<int> lastId{0};
    // Atomic, so records made on different threads still get different numbers.
    m_id = ++lastId;
}

void ostraManagedStorage::print(const std::string& label, long refCount) const
{
    // The class is polymorphic, so this names the derived record.
    const std::string type = boost::core::demangle(typeid(*this).name());
    std::fputs(Kova::formatString("%s - %s [ref count %u]\n", type, label, refCount).c_str(), stdout);
}

}
