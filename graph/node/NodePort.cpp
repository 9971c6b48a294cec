/*
 * Links in ports to out ports. Both ends hold plain pointers to each other and neither owns the
 * other; `setConnection` on the in port updates both, whereas the add and remove methods of the
 * out port change its side only.
 */
#include "graph/node/NodePort.h"

#include "graph/node/Node.h"

#include <algorithm>

namespace Kova
{

// Node id "a", "b" and port "in" give the port id "a:b", "in". It is built once, so a later
// `setOwner` leaves it as it is.
NodePort::NodePort(Node& owner, std::string name)
    : m_owner(&owner), m_id(owner.getId().first() + ":" + owner.getId().second(), std::move(name))
{}

NodePortIn::NodePortIn(Node& owner, std::string name, DataType dataType)
    : NodePort(owner, std::move(name)), m_dataType(dataType)
{}

NodePortOut& NodePortIn::source() const
{
    if (!m_connection)
        throw ErrorValue("Node port %s is not connected", name());
    return *m_connection;
}

// NodePortInImg casts its source to an image port without a test of its own and relies on this
// comparison.
void NodePortIn::checkConnection(const NodePortOut& port) const
{
    if (port.getDataType() != m_dataType)
        throw ErrorValue("%s input port cannot be connected with %s output port", m_dataType.toString(),
                         port.getDataType().toString());
}

void NodePortIn::setConnection(NodePortOut* port)
{
    // The check throws before either end is touched, so the old connection survives a refusal.
    if (port)
        checkConnection(*port);
    // Removing comes before adding: connecting to the same port again moves this one to the end of
    // its list, whereas the other order would drop it.
    if (m_connection)
        m_connection->removeConnection(*this);
    if (port)
        port->addConnection(*this);
    m_connection = port;
}

MetaDataMap NodePortIn::getMetaData() const
{
    if (!m_connection)
        throw ErrorValue("Port '%s' is not connected to an out port.", getId().toString());
    return m_connection->getMetaData();
}

DataAccessPolicy NodePortIn::checkDataAccessPolicy() const
{
    if (m_policy == DataAccessPolicy::Unspecified)
        throw ErrorValue("Dear hacker, please specify a DataAccessPolicy for your node %s", getId().toString());
    return m_policy;
}

NodePortOut::NodePortOut(Node& owner, std::string name, DataType dataType)
    : NodePort(owner, std::move(name)), m_dataType(dataType)
{}

void NodePortOut::addConnection(NodePortIn& port)
{
    // An in port is listed once at most, so adding it twice has no effect.
    if (std::find(m_connections.begin(), m_connections.end(), &port) == m_connections.end())
        m_connections.push_back(&port);
}

void NodePortOut::removeConnection(NodePortIn& port)
{
    m_connections.erase(std::remove(m_connections.begin(), m_connections.end(), &port), m_connections.end());
}

}
