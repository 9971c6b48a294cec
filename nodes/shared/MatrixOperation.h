#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "nodes/shared/MatrixParameters.h"

namespace Kova
{

/// Multiplies red, green and blue by a 3 x 3 matrix around the black level, and can cut a border off the image.
class MatrixOperation : public ImageOperation
{
public:
    int minimumPlanes() const override { return 3; }
    void prepare(Frame& frame, const ImageShape& input) override;
    Tobrik::AOI area(const ImageShape& input) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;

protected:
    /// The shape that the input had with its border.
    ImageShape uncutShape(const Image& cut) const;
    /// A pass whose text has `black`, the level, and `vec3 product(vec3)`, by the matrix with six significant digits.
    GpuPass matrixPass(std::string text) const;

    ColorMatrix3 m_matrix = identityMatrix;
    int m_blackLevel = 0;
    int m_underscan = 0; ///< width of the border that is cut off on each side
};

}
