#include "nodes/scale/multiphase/MultiphaseFilterSet.h"
#include "nodes/scale/kernels/DownScale3to2.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

std::string replaced(std::string text, const std::string& from, const std::string& to)
{
    return text.replace(text.find(from), from.size(), to);
}

TEST(MultiphaseFilterSet, FileKeepsEverySet)
{
    std::vector<MultiphaseFilterSet> sets(3);
    FilterSet kernels;
    kernels.setTabledKernels(9, {5, 8}, 130);
    sets[0].setupFromFilterKernel({5, 8}, kernels);
    sets[1].setup3to2(DownScale3to2::selectKernel(100), DownScale3to2::kernelScale);
    sets[2].setup3to2({1, 2, 3}, 6);
    sets[2].pivot = {0, 1};
    for (const MultiphaseFilterSet& set : sets) {
        const MultiphaseFilterSet read = MultiphaseFilterSet::readXml(set.writeXml());
        EXPECT_EQ(MultiphaseFilterSet::diff(set, read).message(), "");
        EXPECT_EQ(read.scalefactor, set.scalefactor);
    }
}

TEST(MultiphaseFilterSet, FileFormat)
{
    MultiphaseFilterSet set;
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

    const std::string text = set.writeXml();
    const auto failure = [&](const char* from, const char* to) {
        const std::string message = asResult([&] { MultiphaseFilterSet::readXml(replaced(text, from, to)); }).message();
        return message.substr(message.find("\n  - ") + 5);
    };
    EXPECT_EQ(failure("<steps>", "<steps/><steps>"), "steps contains 0 entries, expected 2");
    EXPECT_EQ(failure("<scalefactor> 6 </scalefactor>", ""), "Missing scalefactor element");
    EXPECT_EQ(failure("<scalefactor> 6", "<scalefactor> 0"), "invalid scale factor '0'");
    EXPECT_EQ(failure("<numphases> 2", "<numphases> 3"), "read 6 filter coefficients, expected 3x3=9");
    EXPECT_EQ(failure("<numphases> 2 </numphases>", "<numphases> -2 </numphases>"),
              "read 6 filter coefficients, expected -2x3=-6");
    EXPECT_EQ(failure("<numtabs> 3", "<numtabs> 2000000000"),
              "read 6 filter coefficients, expected 2x2000000000=4000000000");
    EXPECT_EQ(failure("<pivot> 1", "<pivot> 1 , 2 , 3"),
              "pivot array has 3 entries, expected either 2 or 1 (for constant pivot)");
    EXPECT_EQ(failure("<outstep> 2", "<outstep> 0"), "invalid scale factor 3:0");
    EXPECT_EQ(failure("</filterset>", "").substr(0, 10), "Xml error ");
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
