#pragma once

#include "norvane/geometry/kernel/RyGeImpObject.h"

/// Keeps the handle of an entity's twin in an extension library. It is linked to the entity and goes as soon
/// as the entity changes or dies.
class RyGeImpExternalObject final : public RyGeImpObject {
public:
    explicit RyGeImpExternalObject(void* handle) : handle_(handle) {}

    void* handle() const { return handle_; }

    bool isKindOf(int kind, bool) const override
    {
        return kind == EntityKind::externalObject || kind == EntityKind::anyObject;
    }
    int type(bool) const override { return EntityKind::externalObject; }
    /// Null: a twin belongs to one entity.
    std::unique_ptr<RyGeImpObject> copy() const override { return nullptr; }

    void onLinkedModified(RyGeObjectLink& link) override { Norvane::Ko::detail::RemoveLink(link); }
    void onLinkedIntervalChanged(RyGeObjectLink& link) override { onLinkedModified(link); }

private:
    void* handle_;
};
