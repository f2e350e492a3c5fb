#include "platform/base/late_library.h"

#include <dlfcn.h>

#include <stdexcept>
#include <string>

namespace base {

void* FindInLibrary(const char* library, const char* function) {
    void* const loaded = dlopen(library, RTLD_LAZY);  // stays for the life of the program
    void* const found = loaded ? dlsym(loaded, function) : nullptr;
    if (!found) throw std::runtime_error(std::string("Cannot load ") + function + " from " + library);
    return found;
}

}  // namespace base
