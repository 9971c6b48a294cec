/*
 * Counts nested binds of a resource, so that bindResource runs for the first one and
 * unbindResource for the last. The count and the unit sit in storage shared by the copies, and its
 * mutex is held throughout each call.
 */
#include "ostra/BindableProperty.h"

#include <mutex>
#include <utility>

namespace ostra
{

struct BindableStorage : ostraManagedStorage
{
    std::mutex mutex;
    unsigned count = 0;
    int unit = 0;
};

BindableProperty::BindableProperty() = default;

ErrorValue BindableProperty::bind(int unit) const
{
    BindableStorage& binding = *m_binding;
    // This stays locked through bindResource, which must not bind the same property again, as the
    // mutex is not recursive.
    const std::lock_guard lock(binding.mutex);
    ErrorValue result;
    if (binding.count == 0)
        result = bindResource(unit);
    else if (binding.unit != unit)
        result.setError("Property is already bound on unit %d (!= %d).", binding.unit, unit);
    if (!result.isError()) {
        ++binding.count;
        binding.unit = unit;
    }
    return result.addContext("Error binding texture.");
}

ErrorValue BindableProperty::unbind() const
{
    BindableStorage& binding = *m_binding;
    const std::lock_guard lock(binding.mutex);
    if (binding.count > 1) {
        --binding.count;
        return {};
    }
    // An error shows only after the resource has let go. If it still counted, the next bind would succeed unbound.
    binding.count = 0;
    return unbindResource(std::exchange(binding.unit, 0)).addContext("Error unbinding texture.");
}

}
