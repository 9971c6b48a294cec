/*
 * Stores matrices, offsets, LUTs and scalings in maps by name, and resolves the names only when
 * createLuMaLu is called. Parts can therefore be added in any order, before or after addLuMaLu
 * names them, as long as they are there when the transform is made. LUTs are held through shared
 * pointers to const, so a finished transform keeps its LUT alive after the map entry is replaced.
 */
#include "Portabel/CordalIP/ImageLuMaLuFactory.h"

#include "foundation/BasicLogger.h"

#include <numeric>

namespace Kova
{
namespace
{

// Built on the first call and then shared by all factories. Entry i holds i, so the float ramp
// also runs from 0 to 65535 and not to 1.
template <class T>
std::shared_ptr<const SKlut<T>> identity()
{
    static const std::shared_ptr<const SKlut<T>> lut = [] {
        auto ramp = std::make_shared<SKlut<T>>(ImageLuMaLu::channels, ImageLuMaLu::depth);
        for (std::uint32_t c = 0; c < ramp->channels(); ++c)
            std::iota(ramp->channel(c), ramp->channel(c) + ramp->depth(), T());
        return ramp;
    }();
    return lut;
}

// Returns a copy, so the result does not depend on the map afterwards. The fallback is evaluated
// before the search, even when the name is found.
template <class Value>
Value valueOr(const std::map<std::string, Value>& values, const std::string& name, Value missing)
{
    const auto found = values.find(name);
    return found == values.end() ? std::move(missing) : found->second;
}

std::string nameOrIdentity(const std::string& name)
{
    return name.empty() ? "generated identity LUT" : name;
}

}

void ImageLuMaLuFactory::addColormap(const std::string& name, const Tobrik::matrix<double>& matrix)
{
    logMsg("ImageLuMaLuFactory, adding colormap with name %s.", name);
    // The elements go into a matrix of the factory's own, so it does not share storage with the
    // caller's.
    Tobrik::matrix<double> own(3, 3);
    matcopy(own, matrix);
    m_colormaps[name] = own;
}

void ImageLuMaLuFactory::addOffset(const std::string& name, float offset)
{
    logMsg("ImageLuMaLuFactory, adding offset %f with name %s", offset, name);
    m_offsets[name] = offset;
}

void ImageLuMaLuFactory::addPreLut(const std::string& name, ImageLuMaLu::PreLut lut)
{
    logMsg("ImageLuMaLuFactory, adding preLut with name %s", name);
    m_preLuts[name] = std::make_shared<const ImageLuMaLu::PreLut>(std::move(lut));
}

void ImageLuMaLuFactory::addPostLut(const std::string& name, ImageLuMaLu::PostLut lut)
{
    logMsg("ImageLuMaLuFactory, adding postLut with name %s", name);
    m_postLuts[name] = std::make_shared<const ImageLuMaLu::PostLut>(std::move(lut));
}

void ImageLuMaLuFactory::setLutScaling(const std::string& postLut, double minimum, double maximum)
{
    m_scalings[postLut] = {minimum, maximum};
}

void ImageLuMaLuFactory::addLuMaLu(const std::string& name, const std::string& colormap, const std::string& preLut,
                                   const std::string& postLut)
{
    // An unknown name gets an entry with empty parts here, which later calls can fill one by one.
    Parts& parts = m_luMaLus[name];
    const auto take = [](std::string& part, const std::string& given) { part = given.empty() ? part : given; };
    take(parts.colormap, colormap);
    take(parts.preLut, preLut);
    take(parts.postLut, postLut);
}

ImageLuMaLu ImageLuMaLuFactory::createLuMaLu(const std::string& name) const
{
    const Parts parts = valueOr(m_luMaLus, name, Parts());
    ImageLuMaLu result;
    result.colorMatrix = valueOr(m_colormaps, parts.colormap, {});
    // The offset is looked up under the colormap's name, so addOffset has to be given the same
    // name as addColormap to take effect.
    result.offset = valueOr(m_offsets, parts.colormap, 0.0F);
    result.preLut = valueOr(m_preLuts, parts.preLut, identity<float>());
    result.postLut = valueOr(m_postLuts, parts.postLut, identity<std::uint16_t>());
    // A named second LUT without a scaling of its own gets 0 to 65535. Where no second LUT is
    // named, both limits stay 0.
    if (!parts.postLut.empty()) {
        const Scaling scaling = valueOr(m_scalings, parts.postLut, Scaling());
        result.scalingMinimum = scaling.minimum;
        result.scalingMaximum = scaling.maximum;
    }
    logMsg("ImageLuMaLuFactory, factory will use colormap:%s (offset %f) / preLut:%s / postLut:%s", parts.colormap,
           result.offset, nameOrIdentity(parts.preLut), nameOrIdentity(parts.postLut));
    logMsg("Lut scaling from %f to %f", result.scalingMinimum, result.scalingMaximum);
    return result;
}

}
