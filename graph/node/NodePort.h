#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/ElementIdHashedString.h"
#include "foundation/metadata/MetaDataMap.h"
#include "graph/node/DataType.h"

#include <string>
#include <vector>

namespace Kova
{

class Node;
class NodePortOut;

/// How a node uses the data that reaches it through an in port.
enum class DataAccessPolicy
{
    Unspecified = -1,
    ReadOnly,
    InPlace,  ///< writes its result into the input's memory, unless a copy is required
    Propagate ///< passes the input's memory on
};

/// A connection point of a node. Ports belong to their node and die with it.
class NodePort
{
public:
    NodePort(Node& owner, std::string name);
    NodePort(const NodePort&) = delete;
    NodePort& operator=(const NodePort&) = delete;
    virtual ~NodePort() = default;

    Node& owner() const { return *m_owner; }
    void setOwner(Node& owner) { m_owner = &owner; }
    const ElementIdHashedString& getId() const { return m_id; }
    const std::string& name() const { return m_id.second(); }
    void rename(std::string name) { m_id.setSecond(std::move(name)); }

private:
    Node* m_owner;
    ElementIdHashedString m_id;
};

/// An input of a node: it reads the data of the one out port that it is connected to.
class NodePortIn : public NodePort
{
public:
    NodePortIn(Node& owner, std::string name, DataType dataType);

    const DataType& getDataType() const { return m_dataType; }
    NodePortOut* getConnection() const { return m_connection; }
    /// The same, but throws while not connected.
    NodePortOut& source() const;
    /// Throws where that port delivers another kind of data.
    void checkConnection(const NodePortOut& port) const;
    /// Connects, or disconnects with null. Changes nothing where the check fails.
    void setConnection(NodePortOut* port);
    /// The metadata of the connected port; throws where there is none.
    MetaDataMap getMetaData() const;

    /// The policy; throws while the node has not stated one.
    DataAccessPolicy checkDataAccessPolicy() const;
    void setDataAccessPolicy(DataAccessPolicy policy) { m_policy = policy; }

    bool copyRequired = false; ///< others read the same memory: results go into a new image

private:
    DataType m_dataType;
    NodePortOut* m_connection = nullptr;
    DataAccessPolicy m_policy = DataAccessPolicy::Unspecified;
};

/// Holds what its node computed, until it is computed anew or freed.
class NodePortOut : public NodePort
{
public:
    NodePortOut(Node& owner, std::string name, DataType dataType);

    const DataType& getDataType() const { return m_dataType; }
    MetaDataMap& getMetaData() { return m_metaData; }
    const std::vector<NodePortIn*>& connections() const { return m_connections; }
    bool isConnected() const { return !m_connections.empty(); }
    void addConnection(NodePortIn& port);
    void removeConnection(NodePortIn& port);
    /// Lets go of the data; the memory lives on as long as somebody holds a view of it.
    virtual bool freeData() = 0;

    bool dirty = true;           ///< the data is stale
    bool isRenderTarget = false; ///< read from outside of the graph too

private:
    DataType m_dataType;
    MetaDataMap m_metaData;
    std::vector<NodePortIn*> m_connections;
};

/// An out port that holds an image.
template <class Sample>
class NodePortOutImage : public NodePortOut
{
public:
    NodePortOutImage(Node& owner, std::string name)
        : NodePortOut(owner, std::move(name), std::is_same_v<Sample, half> ? DataType::HalfImage : DataType::Image16)
    {}
    bool freeData() override
    {
        image.reset();
        return true;
    }

    Tobrik::img<Sample> image;
};
using NodePortOutImg = NodePortOutImage<std::uint16_t>;
using NodePortOutHalf = NodePortOutImage<half>;

/// An out port that holds something other than an image. The DataType that it is made with must match Value.
template <class Value>
class NodePortOutValue : public NodePortOut
{
public:
    using NodePortOut::NodePortOut;
    bool freeData() override
    {
        value = Value();
        return true;
    }

    Value value{};
};

class NodePortInImg : public NodePortIn
{
public:
    NodePortInImg(Node& owner, std::string name) : NodePortIn(owner, std::move(name), DataType::Image16) {}
    /// The connected port's image. Throws while not connected.
    Image& getImage() { return static_cast<NodePortOutImg&>(source()).image; }
};

}
