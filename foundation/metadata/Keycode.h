#pragma once

#include <string>

namespace Kova
{

/// The edge code of motion-picture film.
struct keycode
{
    static constexpr int none = 255;

    /// Forgets the codes; the perforations stay.
    void clear();

    int manufacturerCode = none;
    int filmTypeCode = none;
    std::string filmCode = "??";
    int codeNumbers[3] = {};
    int perfsPerFoot = 64;
    int perfsPerFrame = 0; ///< 0: not known
};

struct FilmStock
{
    int manufacturerCode;
    int filmTypeCode;
    const char* filmCode;
    const char* name;
};

/// Null for codes that no known stock has.
const FilmStock* findFilmStock(int manufacturerCode, int filmTypeCode);

}
