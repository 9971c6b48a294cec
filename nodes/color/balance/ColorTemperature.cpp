/*
 * Turns a colour temperature into gains for red, green and blue by straight lines between the rows
 * of a table. prepare looks the gains up and stores them as the factors of ColorBalance, which
 * does the multiplying. compute logs those factors, so prepare must have run for the current
 * temperature.
 */
#include "nodes/color/balance/ColorTemperature.h"

#include <cmath>

namespace Kova
{
namespace
{

// Row i of the table holds the gains at 2000 + 100 * i kelvin, so its 96 rows end at 11500 K. A
// row put in or left out shifts the temperatures of all rows behind it.
constexpr double firstKelvin = 2000.0;
constexpr double kelvinPerRow = 100.0;

/// Red, green and blue. The jump at 5000 K belongs to the data.
constexpr std::array<double, 3> gainTable[] = {
    {1.0, 1.0421, 5.8901}, {1.0165, 1.0, 5.2328}, {1.0719, 1.0, 4.8704}, {1.1258, 1.0, 4.5558}, // 2000 K
    {1.178, 1.0, 4.2811},  {1.2286, 1.0, 4.04},   {1.2776, 1.0, 3.8272}, {1.3249, 1.0, 3.6385}, // 2400 K
    {1.3707, 1.0, 3.4703}, {1.415, 1.0, 3.3197},  {1.4577, 1.0, 3.1842}, {1.4989, 1.0, 3.0619}, // 2800 K
    {1.5386, 1.0, 2.951},  {1.5769, 1.0, 2.8501}, {1.6139, 1.0, 2.758},  {1.6495, 1.0, 2.6737}, // 3200 K
    {1.6839, 1.0, 2.5962}, {1.717, 1.0, 2.5248},  {1.7489, 1.0, 2.4589}, {1.7797, 1.0, 2.3979}, // 3600 K
    {1.8094, 1.0, 2.3413}, {1.8379, 1.0, 2.2886}, {1.8655, 1.0, 2.2395}, {1.8921, 1.0, 2.1937}, // 4000 K
    {1.9177, 1.0, 2.1508}, {1.9424, 1.0, 2.1106}, {1.9663, 1.0, 2.0728}, {1.9893, 1.0, 2.0373}, // 4400 K
    {2.0114, 1.0, 2.0039}, {2.0329, 1.0, 1.9723}, {2.1053, 1.0, 2.0066}, {2.1269, 1.0, 1.9762}, // 4800 K
    {2.1478, 1.0, 1.9474}, {2.1679, 1.0, 1.92},   {2.1873, 1.0, 1.8939}, {2.206, 1.0, 1.8692},  // 5200 K
    {2.2241, 1.0, 1.8456}, {2.2416, 1.0, 1.8231}, {2.2584, 1.0, 1.8017}, {2.2747, 1.0, 1.7813}, // 5600 K
    {2.2904, 1.0, 1.7618}, {2.3057, 1.0, 1.7431}, {2.3204, 1.0, 1.7253}, {2.3346, 1.0, 1.7082}, // 6000 K
    {2.3484, 1.0, 1.6919}, {2.3617, 1.0, 1.6763}, {2.3746, 1.0, 1.6613}, {2.3871, 1.0, 1.6469}, // 6400 K
    {2.3992, 1.0, 1.6331}, {2.4109, 1.0, 1.6198}, {2.4223, 1.0, 1.6071}, {2.4334, 1.0, 1.5948}, // 6800 K
    {2.4441, 1.0, 1.5829}, {2.4545, 1.0, 1.5716}, {2.4646, 1.0, 1.5606}, {2.4744, 1.0, 1.55},   // 7200 K
    {2.4839, 1.0, 1.5399}, {2.4931, 1.0, 1.53},   {2.5021, 1.0, 1.5206}, {2.5109, 1.0, 1.5114}, // 7600 K
    {2.5193, 1.0, 1.5026}, {2.5276, 1.0, 1.494},  {2.5356, 1.0, 1.4858}, {2.5434, 1.0, 1.4778}, // 8000 K
    {2.551, 1.0, 1.47},    {2.5585, 1.0, 1.4625}, {2.5657, 1.0, 1.4553}, {2.5727, 1.0, 1.4483}, // 8400 K
    {2.5796, 1.0, 1.4414}, {2.5862, 1.0, 1.4348}, {2.5927, 1.0, 1.4284}, {2.5991, 1.0, 1.4222}, // 8800 K
    {2.6053, 1.0, 1.4161}, {2.6113, 1.0, 1.4103}, {2.6172, 1.0, 1.4046}, {2.623, 1.0, 1.399},   // 9200 K
    {2.6286, 1.0, 1.3936}, {2.6341, 1.0, 1.3884}, {2.6395, 1.0, 1.3833}, {2.6447, 1.0, 1.3783}, // 9600 K
    {2.6499, 1.0, 1.3735}, {2.6549, 1.0, 1.3688}, {2.6598, 1.0, 1.3642}, {2.6646, 1.0, 1.3597}, // 10000 K
    {2.6692, 1.0, 1.3553}, {2.6738, 1.0, 1.3511}, {2.6783, 1.0, 1.3469}, {2.6827, 1.0, 1.3429}, // 10400 K
    {2.687, 1.0, 1.339},   {2.6912, 1.0, 1.3351}, {2.6954, 1.0, 1.3313}, {2.6994, 1.0, 1.3277}, // 10800 K
    {2.7034, 1.0, 1.3241}, {2.7072, 1.0, 1.3206}, {2.711, 1.0, 1.3172},  {2.7148, 1.0, 1.3138}, // 11200 K
};

}

// A temperature between two rows mixes them by distance. 2250 K gives position 2.5, so rows 2 and
// 3 count half each, and the gains are 1.09885, 1.0 and 4.7131.
std::array<double, 3> getColorTemperatureGains(double kelvin)
{
    // Written as a negation so that NaN ends here too; `kelvin <= 0.0` would let it through to the
    // cast to an index.
    if (!(kelvin > 0.0))
        return {1.0, 1.0, 1.0};
    constexpr double lastRow = std::size(gainTable) - 1;
    // The clamp keeps both indices inside the table: 1500 K gives 0, and 20000 K gives 95, where
    // rounding up stays at 95.
    const double position = std::clamp((kelvin - firstKelvin) / kelvinPerRow, 0.0, lastRow);
    const auto& below = gainTable[static_cast<std::size_t>(position)];
    const auto& above = gainTable[static_cast<std::size_t>(std::ceil(position))];
    // On a whole position both rows are the same and the weight is 0, so the gains come out as
    // they stand in the table: 3200 K gives row 12.
    const double weight = std::ceil(position) - position;
    std::array<double, 3> gains;
    for (std::size_t color = 0; color < 3; ++color)
        gains[color] = weight * below[color] + (1.0 - weight) * above[color];
    return gains;
}

const ParameterTable<ColorTemperature>& ColorTemperature::parameters()
{
    static const ParameterTable<ColorTemperature> table{
        {"colorTemperature", "setColorTemperature", &ColorTemperature::m_kelvin, "3200.0"},
        {"setImageDataOffsetValue", &ColorTemperature::m_blackLevel, "0"},
    };
    return table;
}

void ColorTemperature::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    m_factors = getColorTemperatureGains(m_kelvin);
}

void ColorTemperature::compute(const Image& input, Image& output, Frame& frame) const
{
    // Planes after the third have no factor, so the bound also keeps the index inside m_factors.
    for (int plane = 0; plane < std::min(input.planeCount(), 3); ++plane)
        frame.node.logDebug("ColorTemperatureCpuNode processing color channel %d: %dx%dx%d factor %f", plane,
                            input.planeCount(), input.rows(), input.cols(), m_factors[static_cast<std::size_t>(plane)]);
    ImageOperation::compute(input, output, frame);
}

}
