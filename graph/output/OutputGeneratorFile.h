#pragma once

#include "graph/output/OutputGenerator.h"
#include "io/sequence/output/FileOutputManager.h"

#include <memory>
#include <vector>

namespace Kova
{

/// Writes outputs to image sequences: through the manager's save thread where it has one, else at once.
class OutputGeneratorFile : public OutputGenerator
{
public:
    explicit OutputGeneratorFile(FileOutputManager* manager) : m_manager(manager) {}

    void addSequence(std::shared_ptr<OutImageSequence> sequence) { m_sequences.push_back(std::move(sequence)); }
    /// Writes to each sequence the output of the port that it names. Stops at the first that fails.
    ErrorValue generate(const RenderOutputSet& outputs, const ImageDefinition& definition) override;

    /// A texture is read back before this returns, so its context must be current.
    static ErrorValue writeOutput(FileOutputManager& manager, const RenderOutput* output,
                                  const std::shared_ptr<OutImageSequence>& sequence, const ImageDefinition& definition);

private:
    std::vector<std::shared_ptr<OutImageSequence>> m_sequences;
    FileOutputManager* const m_manager;
};

}
