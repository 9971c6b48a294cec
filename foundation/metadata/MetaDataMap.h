#pragma once

#include "foundation/ErrorValue.h"

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include <boost/any.hpp>

namespace Kova
{

/// Named values of any type that travel with an image. Copies share one map until one of them writes.
class MetaDataMap
{
public:
    MetaDataMap() = default;
    MetaDataMap(const MetaDataMap& other);
    MetaDataMap& operator=(const MetaDataMap& other);

    void set(const std::string& name, boost::any value);
    /// The number of entries removed.
    std::size_t erase(const std::string& name);
    void clear();
    std::size_t count(const std::string& name) const;
    /// A copy of the value, empty where there is none.
    boost::any find(const std::string& name) const;

    /// The value as the type that its writer stored; a default one where there is none. Another type throws.
    template <class Value>
    Value get(const std::string& name) const
    {
        const boost::any value = find(name);
        if (value.empty())
            return Value();
        if (const Value* held = boost::any_cast<Value>(&value))
            return *held;
        throw ErrorValue("boost::bad_any_cast %s", boost::bad_any_cast().what());
    }

private:
    using Map = std::map<std::string, boost::any>;

    std::shared_ptr<Map> shared() const;
    Map& detached();

    mutable std::mutex m_lock;
    std::shared_ptr<Map> m_map;
    /// Whether no other object has ever held the map. That the others are gone would not do: their count doesn't order
    /// a write after what their threads have read.
    mutable bool m_isOwn = false;
};

}
