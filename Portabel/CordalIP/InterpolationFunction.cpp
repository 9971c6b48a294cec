/*
 * Computes filter weights from closed formulas. The piecewise functions fold the position to its
 * absolute value first, which makes them symmetric, and then choose a polynomial by distance. No
 * function keeps state or scales its weights to a sum.
 */
#include "Portabel/CordalIP/InterpolationFunction.h"

#include <cmath>

namespace Tobrik
{
namespace
{

constexpr double pi = 3.14159265358979323846;

}

double hermiteFilter(double x)
{
    const double a = std::fabs(x);
    return a < 1 ? (2 * a - 3) * a * a + 1 : 0;
}

double triangleFilter(double x)
{
    const double a = std::fabs(x);
    return a < 1 ? 1 - a : 0;
}

double bellFilter(double x)
{
    const double a = std::fabs(x);
    if (a < 0.5)
        return 0.75 - a * a;
    return a < 1.5 ? 0.5 * (a - 1.5) * (a - 1.5) : 0;
}

double cosineFilter(double x)
{
    return std::fabs(x) <= 1 ? (std::cos(pi * x) + 1) / 2 : 0;
}

double quadraticFilter(double x)
{
    const double a = std::fabs(x);
    if (a <= 0.5)
        return 1 - 2 * a * a;
    return a <= 1.5 ? a * a - 2.5 * a + 1.5 : 0;
}

// The same curve as bellFilter with the square multiplied out: at distance 1 both give 0.125.
double quadraticBSplineFilter(double x)
{
    const double a = std::fabs(x);
    if (a <= 0.5)
        return 0.75 - a * a;
    return a <= 1.5 ? 0.5 * a * a - 1.5 * a + 1.125 : 0;
}

double sinc(double x)
{
    // The limit at 0 is given directly, since the quotient would be 0 / 0 there.
    return x == 0.0 ? 1.0 : std::sin(pi * x) / (pi * x);
}

// The two pieces meet at distance 1, where both give b / 6, and the outer one reaches 0 at 2.
double BCSpline::operator()(double x) const
{
    const double a = std::fabs(x);
    if (a < 1)
        return ((12 - 9 * b - 6 * c) * a * a * a + (-18 + 12 * b + 6 * c) * a * a + (6 - 2 * b)) / 6;
    if (a < 2)
        return ((-b - 6 * c) * a * a * a + (6 * b + 30 * c) * a * a + (-12 * b - 48 * c) * a + (8 * b + 24 * c)) / 6;
    return 0;
}

}
