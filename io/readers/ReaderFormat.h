#pragma once

#include "io/readers/header/ImageSourceType.h"

namespace Kova::Strak
{

/// How one reader differs from the others in the course of a read, and in the words for its failures.
struct ReaderFormat
{
    /// What an operation does with its error.
    struct Report
    {
        bool isLogged = true;
        const char* context = nullptr;
    };
    struct Refusal
    {
        const char* returned;
        const char* logged = nullptr; ///< a further line for the log
    };

    ReaderFormat(const char* objectName, ImageSourceType type, const char* readContext)
        : name(objectName), sourceType(type), read{true, readContext}
    {}

    const char* name;
    ImageSourceType sourceType;
    bool usesLut = true;
    /// Its decoder may leave samples of the reader's image unwritten, so they are cleared beforehand.
    bool leavesGaps = false;

    Report read; ///< the context takes the file name
    Report readHeader;
    Report readImageToImage;
    /// Contexts for those two that only `read` adds.
    const char* headerStep = nullptr;
    const char* pixelStep = nullptr;

    Refusal moreColumns{"file contains more columns than image"}; ///< takes the file's and the image's
    Refusal moreLines{"file contains more lines than image"};
    const char* noHeader = "Please read header first.";
    /// In place of the text of an exception that is no ErrorValue.
    const char* foreignException = nullptr;
};

}
