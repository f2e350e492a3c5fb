#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <variant>
#include <vector>

// Other programs as objects whose members are called by name. The layer itself has "Word.Application", where
// LibreOffice Writer is installed. An object is for the thread that made it.
namespace automation {

using HRESULT = uint32_t;
constexpr HRESULT S_OK = 0, E_FAIL = 0x80004005, DISP_E_TYPEMISMATCH = 0x80020005, DISP_E_UNKNOWNNAME = 0x80020006,
                  DISP_E_EXCEPTION = 0x80020009, CO_E_CLASSSTRING = 0x800401F3, CO_E_SERVER_EXEC_FAILURE = 0x80080005;

class IDispatch;
using Object = std::shared_ptr<IDispatch>;
struct Date {
    double days = 0;
};
// A pointer to a text is an argument that receives an answer.
using Variant = std::variant<std::monostate, bool, int32_t, Date, std::u16string, std::u16string*, Object>;

enum class InvokeKind { Method, PropertyGet, PropertyPut };

struct Invocation {
    std::u16string member;
    InvokeKind kind;
    std::span<const Variant> arguments;
    Variant result = {};
    std::u16string description = {};  // of what went wrong, with DISP_E_EXCEPTION
};

class IDispatch {
  public:
    virtual ~IDispatch() = default;
    virtual HRESULT Invoke(Invocation& call) = 0;

    // These two may be called from any thread, also during a call. They concern only the processes that were started
    // for this object, never another copy of the same program.
    virtual bool ShowsDialog() { return false; }
    virtual void Terminate() {}
};

// Offers a class under a name, in place of the layer's own. An empty factory says that it is not installed; a factory
// that returns null could not start its program.
void RegisterClass(const std::u16string& progId, std::function<Object()> factory);
void UnregisterClass(const std::u16string& progId);
bool ProgIdRegistered(const std::u16string& progId);

// Null after a failure. The error texts are for the user, and are set only then.
Object CreateAutomationObject(const std::u16string& progId, std::u16string* error = nullptr);
bool AutomationCall(const Object& object, const std::u16string& member, InvokeKind kind,
                    const std::vector<Variant>& arguments = {}, Variant* result = nullptr,
                    std::u16string* error = nullptr);

std::u16string HResultText(HRESULT code);

}  // namespace automation
