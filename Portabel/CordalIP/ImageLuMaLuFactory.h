#pragma once

#include "Portabel/CordalIP/ImageLuMaLu.h"

#include <map>
#include <string>

namespace Kova
{

/// Keeps the named parts of colour transforms and puts transforms together from them. A part under an existing name
/// replaces the earlier one; transforms made before keep theirs.
class ImageLuMaLuFactory
{
public:
    /// The matrix has 3 rows and 3 columns.
    void addColormap(const std::string& name, const Tobrik::matrix<double>& matrix);
    void addOffset(const std::string& name, float offset);
    void addPreLut(const std::string& name, ImageLuMaLu::PreLut lut);
    void addPostLut(const std::string& name, ImageLuMaLu::PostLut lut);
    /// For the second LUT of this name; 0 to 65535 where nobody sets it.
    void setLutScaling(const std::string& postLut, double minimum, double maximum);
    /// Names the parts of a transform. An empty name keeps what an earlier call gave.
    void addLuMaLu(const std::string& name, const std::string& colormap, const std::string& preLut,
                   const std::string& postLut);

    /// Identity LUTs stand in for missing ones.
    ImageLuMaLu createLuMaLu(const std::string& name) const;

private:
    struct Parts
    {
        std::string colormap;
        std::string preLut;
        std::string postLut;
    };
    struct Scaling
    {
        double minimum = 0.0;
        double maximum = 65535.0;
    };

    std::map<std::string, Parts> m_luMaLus;
    std::map<std::string, Tobrik::matrix<double>> m_colormaps;
    std::map<std::string, float> m_offsets;
    std::map<std::string, std::shared_ptr<const ImageLuMaLu::PreLut>> m_preLuts;
    std::map<std::string, std::shared_ptr<const ImageLuMaLu::PostLut>> m_postLuts;
    std::map<std::string, Scaling> m_scalings;
};

}
