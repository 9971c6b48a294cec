#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/debayer/DebayerTask.h"

#include <map>
#include <tuple>

namespace Kova
{

struct DebayerMethod;

/// Makes a colour picture from a sensor mosaic, by one of many methods.
class Debayering : public ImageOperation
{
public:
    static const ParameterTable<Debayering>& parameters();

    Debayering();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    int minimumPlanes() const override { return 1; }
    int computedPlanes() const override { return 4; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    template <class Field>
    static Parameter<Debayering> unread(const std::string& name, const char* defaultText);
    static Parameter<Debayering> unreadDomain(const std::string& name, const char* defaultText,
                                              const char* errorFormat);
    bool setMethod(const std::string& name);

    const DebayerMethod* m_method;
    DebayerSettings m_settings;
    bool m_wantsDirections = false;
    /// Parameters that hosts send and none of the methods so far looks at, by name.
    std::tuple<std::map<std::string, int>, std::map<std::string, double>, std::map<std::string, bool>,
               std::map<std::string, std::string>>
        m_unread;
};

}
