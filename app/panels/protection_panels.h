#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "app/panels/navigation_panel.h"
#include "app/shell/services/panels.h"
#include "platform/base/file_version.h"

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

    void Remember(std::function<std::u16string()> summary, const std::vector<ValidationRow>& rows);

  private:
    struct Validation {
        base::FileVersion file;
        std::function<std::u16string()> summary;
        std::vector<ValidationRow> rows;
    };
    void Fill() override;

    std::map<std::u16string, Validation> validations_;  // by path; each holds as long as its file stays as it is
};

}  // namespace rireriredor::panels
