/*
 * Declares the plain matrix node, whose matrix, identity test and GPU pass its derived classes
 * reuse.
 */
#pragma once

#include "nodes/shared/MatrixOperation.h"

namespace Kova
{

/// The matrix as it is given.
class ColorMatrix : public MatrixOperation
{
public:
    static const ParameterTable<ColorMatrix>& parameters();

    // Compares exactly, so even a tiny deviation counts as a change.
    bool isIdentity() const override { return m_matrix == identityMatrix; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    GpuPass productPass() const;
};

}
