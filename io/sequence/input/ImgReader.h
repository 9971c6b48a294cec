#pragma once

#include "foundation/ErrorObject.h"
#include "foundation/File.h"
#include "io/readers/ImgReadOp.h"

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace Kova
{

/// Holds what belongs to the reading of one image file, for a provider of frames.
class ImgReader : public ErrorObject
{
public:
    struct Option
    {
        std::string name;
        std::string value;
    };

    /// It owns the reader and the stream; either may be null.
    explicit ImgReader(std::string fileName, std::unique_ptr<Strak::ImgReadOp> readOp = nullptr,
                       std::FILE* file = nullptr, std::vector<Option> options = {})
        : ErrorObject("ImgReader"), m_options(std::move(options)), m_fileName(std::move(fileName)),
          m_readOp(std::move(readOp)), m_file(file)
    {}

    const std::string& fileName() const { return m_fileName; }
    const std::vector<Option>& options() const { return m_options; }
    Strak::ImgReadOp* readOp() const { return m_readOp.get(); }
    std::FILE* file() const { return m_file.get(); }
    void closeFile() { m_file.reset(); }

private:
    std::vector<Option> m_options;
    std::string m_fileName;
    std::unique_ptr<Strak::ImgReadOp> m_readOp;
    OwnedStream m_file; ///< closed before the reader goes
};

}
