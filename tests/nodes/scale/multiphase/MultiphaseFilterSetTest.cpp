/*
 * Sends filter sets through their XML text and back, and checks what the reader accepts, refuses
 * and reports. The table cases share one small set: afterEdits writes it, swaps pieces of the
 * text, reads the result and returns either the differences or the error, so an empty string means
 * that the edited text still gives the same set. Other tests cover the state after a failed setup
 * and the wording of the comparison.
 */
#include "nodes/scale/multiphase/MultiphaseFilterSet.h"
#include "nodes/scale/kernels/DownScale3to2.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

// Swaps only the first occurrence, and the piece has to be there: if find returns npos, replace
// throws std::out_of_range, so an edit that no longer matches the written format can't pass
// unnoticed.
std::string replaced(std::string text, const std::string& from, const std::string& to)
{
    return text.replace(text.find(from), from.size(), to);
}

TEST(MultiphaseFilterSet, FileKeepsEverySet)
{
    // The last of the seven is left as constructed, so an empty set makes the round trip too.
    std::vector<MultiphaseFilterSet> sets(7);
    FilterSet kernels;
    kernels.setTabledKernels(9, {5, 8}, 130);
    sets[0].setupFromFilterKernel({5, 8}, kernels);
    sets[1].setup3to2(DownScale3to2::selectKernel(100), DownScale3to2::kernelScale);
    sets[2].setup3to2({1, 2, 3}, 6);
    sets[2].setPivots({0, 1});
    sets[3].setup3to2({1, 47, 1}, 49);
    sets[3].setPivots({1, 1});
    sets[4].setup3to2({-3}, -7);
    sets[5] = sets[2];
    // Tiny, huge and endless fractions would be spoiled by a text with a fixed number of decimals.
    sets[5].setWeights({0.1, 1e-9, -7.25, 1e20, 1.0 / 3, 0.0}, 0.3);
    for (const MultiphaseFilterSet& set : sets) {
        const MultiphaseFilterSet read = MultiphaseFilterSet::readXml(set.writeXml());
        EXPECT_EQ(MultiphaseFilterSet::diff(set, read).message(), "");
        EXPECT_EQ(read.scalefactor, set.scalefactor);
        EXPECT_EQ(MultiphaseFilterSet::diff(set, MultiphaseFilterSet::readXml(set.writeXml(4096))).message(), "");
    }
}

TEST(MultiphaseFilterSet, FileFormat)
{
    MultiphaseFilterSet set;
    // One phase is given and the other is its mirror image: 1, 2, 3 and then 3, 2, 1. The steps 2
    // and 1 add up to the instep of 3.
    set.setup3to2({1, 2, 3}, 6);
    EXPECT_EQ(set.writeXml(), R"(<filterset>
    <multiphasefilterset name = "">
        <numtabs> 3 </numtabs>
        <numphases> 2 </numphases>
        <instep> 3 </instep>
        <outstep> 2 </outstep>
        <coordoffs> 1 </coordoffs>
        <scalefactor> 6 </scalefactor>
        <steps>
            2 , 1
        </steps>
        <filters>
            1 , 2 , 3 , 
            3 , 2 , 1
        </filters>
        <pivot> 1 </pivot>
    </multiphasefilterset>
</filterset>
)");

    set.setup3to2({1}, 49);
    EXPECT_NE(set.writeXml().find(" 1 , \n            1\n        </filters>\n        <pivot> 0 </pivot>\n"),
              std::string::npos);
    // Two equal pivots stay an array and count as alternating, so getPivot() refuses them even
    // though both are 3.
    set.setPivots({3, 3});
    EXPECT_NE(set.writeXml(98).find(" 2\n        </filters>\n        <pivot>\n3 , 3        </pivot>\n"),
              std::string::npos);
    EXPECT_EQ(asResult([&] { set.getPivot(); }).message(),
              "MultiphaseFilterSet getPivot() called on filter set with alternating pivot");
}

using Edits = std::vector<std::pair<const char*, const char*>>;

/// What differs from a small set once its file is edited, or why that can't be read.
std::string afterEdits(const Edits& edits)
{
    MultiphaseFilterSet set;
    set.setup3to2({1, 2, 3}, 6);
    std::string text = set.writeXml();
    for (const auto& [from, to] : edits)
        text = replaced(text, from, to);
    return asResult([&] { return MultiphaseFilterSet::diff(set, MultiphaseFilterSet::readXml(text)); }).message();
}

TEST(MultiphaseFilterSet, ReaderTakesWhatATextStartsWith)
{
    // A number is taken from the start of an entry: 2.7 counts as 2, +1a as 1 and 2;5 as 2. List
    // entries without a finite number, such as x, nan, -inf or nothing at all, are skipped and
    // don't count towards the expected length. A blank scalar reads as 0.
    const std::pair<Edits, const char*> cases[] = {
        {{{"2 , 1\n", "2.7, x,, +1a,"}, {"<scalefactor> 6", "<scalefactor> 6.0x"}, {"1 , 2 ,", "nan, 1e0, -inf, 2;5,"}},
         ""},
        {{{"<instep> 3", "<instep> 35a"}}, "Instep 3 35\n  - differences:"},
        {{{"<coordoffs> 1 ", "<coordoffs>"}}, "InCoordTweak 1 0\n  - differences:"},
        {{{"<outstep> 2", "<outstep> 0"}}, "OutStep 2 0\n  - differences:"},
        {{{"<pivot> 1", "<pivot> 1, 1"}},
         "ConstantPivot 1 0\n  - PivotIsConstant 1 0\n  - StepPivot 1 0\n  - differences:"},
    };
    for (const auto& [edits, differences] : cases)
        EXPECT_EQ(afterEdits(edits), differences);
    EXPECT_EQ(MultiphaseFilterSet::diff({}, MultiphaseFilterSet::readXml("<other/>")).message(), "");
}

TEST(MultiphaseFilterSet, ReaderRefuses)
{
    // -2 x -3 matches the 6 coefficients present, so the signs need a check apart from the count.
    // 2 x 2000000000 exceeds 32 bits, and 4294967298 is 2^32 + 2, which would wrap to the valid
    // step 2. The third case has several faults and fixes which is named: the missing pivot.
    const std::pair<Edits, const char*> cases[] = {
        {{{"<steps>", "<steps/><steps>"}}, "steps contains 0 entries, expected 2"},
        {{{"<scalefactor> 6 </scalefactor>", ""}}, "Missing scalefactor element"},
        {{{"<scalefactor> 6", "<scalefactor> 0"}, {"<instep> 3 </instep>", ""}, {"<pivot> 1 </pivot>", ""}},
         "Missing pivot element"},
        {{{"<scalefactor> 6", "<scalefactor> 0"}}, "invalid scale factor '0'"},
        {{{"<scalefactor> 6", "<scalefactor> inf"}}, "invalid scale factor 'inf'"},
        {{{"<numphases> 2", "<numphases> 3"}}, "read 6 filter coefficients, expected 3x3=9"},
        {{{"<numphases> 2", "<numphases> -2"}}, "read 6 filter coefficients, expected -2x3=-6"},
        {{{"<numphases> 2", "<numphases> -2"}, {"<numtabs> 3", "<numtabs> -3"}},
         "invalid filter set (-2 filters of -3 tabs)"},
        {{{"<numtabs> 3", "<numtabs> 2000000000"}}, "read 6 filter coefficients, expected 2x2000000000=4000000000"},
        {{{"2 , 1\n", "4294967298 , 1"}}, "invalid number '4294967298' in steps element"},
        {{{"<coordoffs> 1", "<coordoffs> -99999999999999999999"}},
         "invalid number '-99999999999999999999' in coordoffs element"},
        {{{"<pivot> 1", "<pivot> 1 , 2 , 3"}},
         "pivot array has 3 entries, expected either 2 or 1 (for constant pivot)"},
    };
    for (const auto& [edits, message] : cases)
        EXPECT_EQ(afterEdits(edits), message);
    EXPECT_EQ(afterEdits({{"</filterset>", ""}}).substr(0, 10), "Xml error ");
}

TEST(MultiphaseFilterSet, FailedSetupLeavesItEmpty)
{
    FilterSet kernels = DownScale3to2::filterSet(100);
    MultiphaseFilterSet set;
    set.setInCoordOffset(3, 4);
    set.setupFromFilterKernel({3, 2}, kernels);
    EXPECT_EQ(set.InCoordOffsetY, 4);
    EXPECT_EQ(set.getPivot(), 4);
    // The set was filled just before, so finding it empty after this failure shows that old
    // content isn't kept.
    kernels.coefficients.pop_back();
    const std::string message = asResult([&] { set.setupFromFilterKernel({3, 2}, kernels); }).message();
    EXPECT_EQ(message.find("failed to setup MultiphaseFilterSet from FilterKernel\n  - "), 0U);
    EXPECT_EQ(set.check().message(), "filter set is empty");
}

TEST(MultiphaseFilterSet, ListsDifferences)
{
    MultiphaseFilterSet a;
    a.setup3to2({1, 2, 3}, 6);
    MultiphaseFilterSet b = a;
    b.numtabs = 4;
    b.steps = {1, 1};
    EXPECT_EQ(MultiphaseFilterSet::diff(a, b).message(), "Step[0] 2 1\n  - NumTabs 3 4\n  - differences:");
    EXPECT_EQ(MultiphaseFilterSet().check().message(), "filter set is empty");
}

}
}
