#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "engine/document/document.h"
#include "engine/document/pages/pages.h"

namespace tavro {

// The shape of every function of the flat API: find the object behind the handle, take the document's lock, call one
// function, turn its answer into a plain one. An unknown handle, a handle of another kind and every exception give
// `failure`. A truth value becomes -1 or 0.

// For the handler of a catch-all: puts what was thrown into the message log of the document, or on standard error when
// the handle is no document.
void ReportException(Handle document) noexcept;

template <class Result>
auto PlainResult(Result result) {
    if constexpr (std::is_same_v<Result, bool>) {
        return result ? int32_t{-1} : int32_t{0};
    } else {
        return result;
    }
}

template <class Kind, class Call>
using PlainResultOf = decltype(PlainResult(std::declval<Call>()(std::declval<Kind&>())));

template <class Call, class Result = PlainResultOf<const TTavroPdfDoc, Call>>
Result ReadDocument(Handle handle, Call call, Result failure = {}) noexcept {
    try {
        const auto* doc = DocFromHandle(handle);
        if (!doc) return failure;
        const ReadLock lock(doc->lock);
        return PlainResult(call(*doc));
    } catch (...) {
        ReportException(handle);
        return failure;
    }
}

template <class Call, class Result = PlainResultOf<TTavroPdfDoc, Call>>
Result ChangeDocument(Handle handle, Call call, Result failure = {}) noexcept {
    try {
        auto* doc = DocFromHandle(handle);
        if (!doc) return failure;
        const EditLock lock(doc->lock);
        return lock.Owns() ? PlainResult(call(*doc)) : failure;
    } catch (...) {
        ReportException(handle);
        return failure;
    }
}

// Makes a change that takes the arguments as they came.
template <class... Parameters, class... Arguments>
int32_t Forward(Handle handle, bool (*change)(TTavroPdfDoc&, Parameters...), Arguments... arguments) noexcept {
    return ChangeDocument(handle, [&](TTavroPdfDoc& doc) { return change(doc, arguments...); });
}

// Answers questions about annotations and fields: those that wait are imported first.
template <class Call, class Result = PlainResultOf<TTavroPdfDoc, Call>>
Result AskAnnotations(Handle handle, Call call, Result failure = {}) noexcept {
    try {
        auto* doc = DocFromHandle(handle);
        if (!doc) return failure;
        ProcessPendingPages(*doc);
        const ReadLock lock(doc->lock);
        return PlainResult(call(*doc));
    } catch (...) {
        ReportException(handle);
        return failure;
    }
}

// Text arguments; null is empty text.
inline std::u16string WideArgument(const char16_t* text) {
    return text ? text : std::u16string();
}
inline std::string ByteArgument(const char* text) {
    return text ? text : std::string();
}

// The call of a function that must not run while a page is open for drawing; reports it.
bool RefuseOpenPage(const TTavroPdfDoc& doc, const std::string& call);

}  // namespace tavro
