#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>

#include "app/panels/navigation_panel.h"
#include "app/shell/services/panels.h"

// How the document's file is encrypted and signed.
namespace rireriredor::panels {

// Properties with their values, each as long as it is.
class FactsPanel : public NavigationPanel {
  protected:
    FactsPanel();
    void Show(std::vector<PanelRow> facts);

  private:
    void Wrap();
    void OnResize() override;

    std::vector<PanelRow> facts_;
};

class SecurityPanel final : public FactsPanel {
  private:
    void Fill() override;
};

class SignaturesPanel final : public FactsPanel {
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
    void Fill() override;

    std::map<std::u16string, ValidationEntry> validations_;  // by path
};

}  // namespace rireriredor::panels
