/*
 * Clears the codes of a film edge record and looks up film stocks in a fixed table. clear builds a
 * new keycode and carries over the two perforation counts, while findFilmStock walks the table for
 * a pair of codes and points at the matching row. The value 255 that clear restores for both codes
 * has no row, so a cleared record finds no stock.
 */
#include "foundation/metadata/Keycode.h"

namespace Kova
{

void keycode::clear()
{
    keycode cleared;
    cleared.perfsPerFoot = perfsPerFoot;
    cleared.perfsPerFrame = perfsPerFrame;
    *this = cleared;
}

// Both codes must match, since the film type alone is ambiguous: 20 belongs to AN with
// manufacturer 1, to KY with 2 and to FN with 3. The row is static, so the pointer stays valid
// while the program runs and must not be freed.
const FilmStock* findFilmStock(int manufacturerCode, int filmTypeCode)
{
    // Each pair of codes occurs once, so the order of the rows does not affect the result; of two
    // equal pairs the earlier would hide the later. Film codes do repeat and cannot serve as a
    // key: KL stands for both 24 and 93 of manufacturer 2. For manufacturers 2 and 3 the film type
    // equals the last two digits of the stock numbers in the name, as 19 for 5219 and 7219.
    static constexpr FilmStock stocks[] = {
        {0, 0, "--", "Unknown Filmtype"},
        {0, 29, "OU", "Filmotec Orwo UN54 (100 ASA)"},
        {0, 37, "OU", "Filmotec Orwo N74 (400 ASA)"},
        {1, 20, "AN", "Agfa XT 100"},
        {1, 24, "AM", "Agfa XTR 250"},
        {1, 83, "AF", "Agfa XT 320"},
        {1, 84, "AS", "Agfa XTS 400"},
        {2, 0, "KP", "Kodak 5600 (PRT 640T)"},
        {2, 1, "EK", "Kodak 5201, 7201 (VSN2 50D)"},
        {2, 5, "EQ", "Kodak 5205, 7205 (VSN2 250D)"},
        {2, 7, "EN", "Kodak 5207, 7207 (VSN3 250D)"},
        {2, 12, "EM", "Kodak 5212, 7212 (VSN2 100T)"},
        {2, 17, "EL", "Kodak 5217, 7217 (VSN2 200T)"},
        {2, 18, "EH", "Kodak 5218, 7218 (VSN2 500T)"},
        {2, 19, "EJ", "Kodak 5219, 7219 (VSN3 500T)"},
        {2, 20, "KY", "Kodak 5620, 7620 (PRT 640T)"},
        {2, 22, "KE", "Kodak 5222, 7222 (DOUBLE-X)"},
        {2, 24, "KL", "Kodak 5224 (4-X Pan)"},
        {2, 29, "EB", "Kodak 5229, 7229 (VSN2 Expr 500T)"},
        {2, 31, "KH", "Kodak 5231, 7231 (PLUS-X)"},
        {2, 34, "KD", "Kodak 5234, 7234 (B&W Intermed)"},
        {2, 42, "EV", "Kodak 5242, 2242, 7242 (VSN Color Intermed)"},
        {2, 43, "KA", "Kodak 5243, 7243 (Color Intermed)"},
        {2, 44, "KV", "Kodak 5244, 7244 (EXR Color Intermed)"},
        {2, 45, "KK", "Kodak 5245, 7245 (EXR 50D)"},
        {2, 46, "KI", "Kodak 5246, 7246 (VSN 250D)"},
        {2, 47, "KB", "Kodak 5247, 7247 (ECN 125T)"},
        {2, 48, "KM", "Kodak 5248, 7248 (EXR 100T)"},
        {2, 49, "KO", "Kodak 5249, 7249 (Color Rev Intermed)"},
        {2, 60, "EU", "Kodak 5260, 7260 (VSN2 500T)"},
        {2, 63, "EE", "Kodak 5263, 7263 (VSN 500T)"},
        {2, 65, "EC", "Kodak 7265 (PLUS-X Reversal)"},
        {2, 66, "ED", "Kodak 7266 (TRI-X Reversal)"},
        {2, 72, "KS", "Kodak 5272, 7272 (Color Intermed)"},
        {2, 74, "KZ", "Kodak 5274, 7274 (VSN 200T)"},
        {2, 77, "KQ", "Kodak 5277, 7277 (VSN 320T)"},
        {2, 79, "KU", "Kodak 5279, 7279 (VSN 500T)"},
        {2, 84, "EG", "Kodak 5284, 7284 (VSN Expr 500T)"},
        {2, 85, "EA", "Kodak 5285 (100D)"},
        {2, 87, "KW", "Kodak 5287, 7287 (EXR Ultra Latitude)"},
        {2, 89, "KR", "Kodak 5289, 7289 (VSN 800T)"},
        {2, 92, "KN", "Kodak 7292 (ECN 320T)"},
        {2, 93, "KL", "Kodak 5293, 7293 (EXR 200T)"},
        {2, 94, "KG", "Kodak 5294, 7294 (ECN 400T)"},
        {2, 95, "KF", "Kodak 5295 (ECN 400T)"},
        {2, 96, "KJ", "Kodak 5296, 7296 (EXR 500T)"},
        {2, 97, "KC", "Kodak 5297, 7297 (ECN 250D ()"},
        {2, 98, "KT", "Kodak 5298, 7298 (EXR 500T)"},
        {2, 99, "EI", "Kodak 5299, 7299 (VSN2 HD Color Scan)"},
        {3, 1, "FI", "Fuji 8501, 8601 (F-CI)"},
        {3, 2, "FI", "Fuji 8502, 8602 (F-CI)"},
        {3, 3, "FI", "Fuji 8503, 8603 (F-CI)"},
        {3, 10, "FN", "Fuji 8510, 8610 (F-64)"},
        {3, 11, "FN", "Fuji 8511, 4511 (ETERNA-RDI)"},
        {3, 14, "FN", "Fuji 8514, 8614 (F-500)"},
        {3, 20, "FN", "Fuji 8520, 8620 (F-64D)"},
        {3, 21, "FN", "Fuji 8521, 8621 (F-64D)"},
        {3, 22, "FN", "Fuji 8522, 8622 (F-64D)"},
        {3, 30, "FN", "Fuji 8530, 8630 (F-125)"},
        {3, 31, "FN", "Fuji 8531, 8631 (F-125)"},
        {3, 32, "FN", "Fuji 8532, 8632 (F-125)"},
        {3, 40, "FR", "Fuji 8540 (VELVIA Color Rev)"},
        {3, 43, "FN", "Fuji 8543, 8643 (ETERNA Vivid 160)"},
        {3, 47, "FN", "Fuji 8547, 8647 (ETERNA Vivid 500)"},
        {3, 50, "FN", "Fuji 8550, 8650 (F-250)"},
        {3, 51, "FN", "Fuji 8551, 8651, 8751 (F-250)"},
        {3, 52, "FN", "Fuji 8552, 8652 (F-250)"},
        {3, 53, "FN", "Fuji 8553, 8653 (ETERNA 250)"},
        {3, 60, "FN", "Fuji 8560, 8660 (F-250D)"},
        {3, 61, "FN", "Fuji 8561, 8661 (F-250D)"},
        {3, 62, "FN", "Fuji 8562, 8662 (F-250D)"},
        {3, 63, "FN", "Fuji 8563, 8663 (ETERNA 250D)"},
        {3, 70, "FN", "Fuji 8570, 8670 (F-500)"},
        {3, 71, "FN", "Fuji 8571, 8671 (F-500)"},
        {3, 72, "FN", "Fuji 8572, 8672 (F-500)"},
        {3, 73, "FN", "Fuji 8573, 8673 (ETERNA 500)"},
        {3, 82, "FN", "Fuji 8582, 8682 (F-400)"},
        {3, 83, "FN", "Fuji 8583, 8683 (ETERNA 400)"},
        {3, 92, "FN", "Fuji 8592, 8692 (REALA 500D)"},
    };
    for (const FilmStock& stock : stocks)
        if (stock.manufacturerCode == manufacturerCode && stock.filmTypeCode == filmTypeCode)
            return &stock;
    // Differs from the result for the codes 0 and 0, which have a row of their own that names an
    // unknown film type.
    return nullptr;
}

}
