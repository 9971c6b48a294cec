/*
 * Checks that ImgReader closes the stream it is given, either when closeFile is called or at the
 * latest in its destructor.
 */
#include "io/sequence/input/ImgReader.h"

#include <fcntl.h>
#include <gtest/gtest.h>

namespace Kova
{

TEST(ImgReader, ClosesItsStreamOnRequestOrWhenItGoes)
{
    for (const bool onRequest : {true, false}) {
        std::FILE* file = std::tmpfile();
        const int descriptor = fileno(file);
        // fcntl returns -1 once the descriptor is closed.
        const auto isOpen = [&] { return fcntl(descriptor, F_GETFD) != -1; };
        {
            ImgReader reader("frame.dpx", nullptr, file);
            if (onRequest)
                reader.closeFile();
            EXPECT_EQ(isOpen(), !onRequest);
        }
        EXPECT_FALSE(isOpen());
    }
}

}
