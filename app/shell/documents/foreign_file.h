#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Files that the user or a setting names beside the documents: comments, form data, pictures, certificates, what is to
// be attached. Their disk may be slow or never answer, and there may be no file at all. So they are read here, on a
// thread of its own, while a window says so and lets the user leave. `problem` is a sentence on why there is nothing;
// it is empty when the user gave up.
namespace rireriredor {

constexpr uint64_t kLargestForeignFile = uint64_t{1} << 30;
std::optional<std::string> ReadForeignFile(const std::u16string& path, std::u16string& problem,
                                           uint64_t largest = kLargestForeignFile);

// Disks sleep, and some need ten seconds to wake up. To be asked for a command before what AskDisk says counts: until a
// disk has answered, that is neither yes nor no. False when the user gave up.
bool WaitForDisk(const std::u16string& path);

// Whether the engine, which reads some files by their path itself, such as pictures, will come to an end there.
bool CanReadForeignFile(const std::u16string& path, std::u16string& problem);

}  // namespace rireriredor
