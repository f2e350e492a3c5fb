#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>

#include "app/panels/navigation_panel.h"
#include "app/shell/services/panels.h"

// How the document's file is encrypted and signed.
namespace rireriredor::panels {

class SecurityPanel final : public NavigationPanel {
  public:
    SecurityPanel();

  private:
    void Fill() override;
};

class SignaturesPanel final : public NavigationPanel {
  public:
    SignaturesPanel();

    void Remember(const std::u16string& path, const std::u16string& summary, const std::vector<ValidationRow>& rows);

  private:
    using FileState = std::pair<uintmax_t, std::filesystem::file_time_type>;  // size and time of the last write
    struct ValidationEntry {
        FileState file;
        std::u16string summary;
        std::vector<ValidationRow> rows;
    };
    static std::optional<FileState> StateOf(const std::u16string& path);
    void Show(std::vector<PanelRow> facts);
    void Wrap();
    void Fill() override;
    void OnResize() override;

    std::vector<PanelRow> facts_;

    std::map<std::u16string, ValidationEntry> validations_;  // by path
};

}  // namespace rireriredor::panels
