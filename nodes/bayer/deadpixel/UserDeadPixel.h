#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/bayer/deadpixel/UserPixelMask.h"

#include <unordered_set>

namespace Kova
{

/// Repairs, or marks, the sites of a mosaic that a user pixel mask lists.
class UserDeadPixel : public ImageOperation
{
public:
    static const ParameterTable<UserDeadPixel>& parameters();

    bool namesNodeInPortError() const override { return false; }
    void prepare(Frame& frame, const ImageShape& input) override;
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    enum class Mode
    {
        Correct,
        Mark
    };
    using Site = UserPixelMask::Site;
    using Mosaic = Tobrik::matrix<std::uint16_t>;

    UserPixelMask readMask() const;
    std::uint16_t repaired(const Mosaic& mosaic, Site site, Site offset) const;

    std::string m_fileName;
    std::string m_xml;
    Mode m_mode = Mode::Correct;

    bool m_fileChanged = false; ///< since the last frame
    bool m_xmlChanged = false;
    bool m_prefersFile = true; ///< the source that changed last counts, unless it is empty
    bool m_maskIsStale = true;
    std::vector<Site> m_sites; ///< on the sensor, each once
    std::unordered_set<std::uint64_t> m_listed;
};

}
