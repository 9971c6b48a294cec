#pragma once

#include "graph/node/ParameterTable.h"

#include <utility>

namespace Kova
{

/// The row of an int parameter that refuses values outside of its bounds as invalid data.
template <class Owner>
Parameter<Owner> boundedInt(const char* name, int Owner::*field, int least, int greatest, const char* defaultText)
{
    const auto set = [=](Owner& owner, const boost::any& message) {
        const int value = boost::any_cast<int>(message);
        if (value < least || value > greatest)
            throw InvalidData();
        return std::exchange(owner.*field, value) != value;
    };
    return Parameter<Owner>(name, set, defaultText).type(ValueType::Int);
}

}
