#include "engine/document/api/handle_registry.h"

#include <mutex>
#include <unordered_map>

namespace tavro {
namespace {

struct Registry {
    std::mutex mutex;
    std::unordered_map<Handle, LObject*> objects;
};

// Never destroyed: objects of static lifetime may still unregister themselves at exit.
Registry& TheRegistry() {
    static Registry* registry = new Registry;
    return *registry;
}

}  // namespace

LObject* HandleRegistry::Register(LObject* object) {
    Registry& registry = TheRegistry();
    std::lock_guard lock(registry.mutex);
    registry.objects[object] = object;
    return object;
}

LObject* HandleRegistry::Lookup(Handle handle) {
    Registry& registry = TheRegistry();
    std::lock_guard lock(registry.mutex);
    const auto found = registry.objects.find(handle);
    return found == registry.objects.end() ? nullptr : found->second;
}

int32_t HandleRegistry::Unregister(LObject* object) {
    Registry& registry = TheRegistry();
    std::lock_guard lock(registry.mutex);
    return registry.objects.erase(object) ? 1 : 0;
}

}  // namespace tavro
