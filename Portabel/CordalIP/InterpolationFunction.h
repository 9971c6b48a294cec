#pragma once

#include <functional>

namespace Tobrik
{

/// The weight of a sample at a distance from the wanted position. All are symmetric and 0 beyond their support.
using InterpolationFunction = std::function<double(double)>;

double hermiteFilter(double x);
double triangleFilter(double x);
double bellFilter(double x);
double cosineFilter(double x);
/// Negative between 1 and 1.5.
double quadraticFilter(double x);
double quadraticBSplineFilter(double x);

/// sin(pi x) / (pi x). Unlike the others it has no end, so filters multiply it by a window.
double sinc(double x);

/// The cubic family of Mitchell and Netravali.
struct BCSpline
{
    double b;
    double c;

    double operator()(double x) const;
};

}
