#pragma once

namespace Kova
{

/// Weights of a cubic piece between two knots, at t from 0 to 1. Slopes are those over the whole piece.
struct Hermite
{
    explicit Hermite(double t)
        : startValue((1.0 + 2.0 * t) * (1.0 - t) * (1.0 - t)), endValue((3.0 - 2.0 * t) * t * t),
          startSlope(t * (1.0 - t) * (1.0 - t)), endSlope(-t * t * (1.0 - t))
    {}

    double startValue;
    double endValue;
    double startSlope;
    double endSlope;
};

}
