#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Shrinks a mosaic to one with the same pattern.
class BayerProxy : public ImageOperation
{
public:
    static const ParameterTable<BayerProxy>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override
    {
        return {1, input.rows / m_factor, input.cols / m_factor};
    }
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    enum class Method
    {
        Nearest, ///< keeps every so many colour cells
        Reduce,  ///< averages the sites of a colour
        Filter
    };

    bool setFactor(const boost::any& value);

    Method m_method = Method::Nearest;
    int m_factor = 2;
};

}
