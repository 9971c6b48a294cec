#pragma once

#include <memory>
#include <string>

namespace ostra
{

/// Base of the records that the copies of a handle share. A record deletes its OpenGL object, so the last handle must
/// go while that object's context is current.
class ostraManagedStorage
{
public:
    ostraManagedStorage();
    ostraManagedStorage(const ostraManagedStorage&) = delete;
    ostraManagedStorage& operator=(const ostraManagedStorage&) = delete;
    virtual ~ostraManagedStorage() = default;

    /// Unique in the process over all kinds of storage, from 1.
    int id() const { return m_id; }

    void print(const std::string& label, long refCount) const;

private:
    int m_id;
};

/// A handle's reference to its record. It is never empty: moving copies.
template <class Storage>
class ostraStorageProperty
{
public:
    ostraStorageProperty() : m_storage(std::make_shared<Storage>()) {}
    ostraStorageProperty(const ostraStorageProperty&) = default;
    ostraStorageProperty& operator=(const ostraStorageProperty&) = default;

    Storage& operator*() const { return *m_storage; }
    Storage* operator->() const { return m_storage.get(); }

    long refCount() const { return m_storage.use_count(); }
    /// One line on standard output, for debugging.
    void print(const std::string& label) const { m_storage->print(label, refCount()); }

private:
    std::shared_ptr<Storage> m_storage;
};

}
