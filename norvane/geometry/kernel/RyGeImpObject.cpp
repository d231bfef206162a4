#include "norvane/geometry/kernel/RyGeImpObject.h"

RyGeImpObject::~RyGeImpObject()
{
    if (!links_) return;
    Norvane::Ko::detail::NotifyErased(*this);
    // To remove a link can delete other objects, and with them more links of this one.
    while (!links_->empty()) {
        RyGeObjectLink& link = *links_->front();
        if (link.held.get() == this) static_cast<void>(link.held.release());
        Norvane::Ko::detail::RemoveLink(link);
    }
}
