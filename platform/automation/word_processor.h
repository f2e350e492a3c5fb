#pragma once

#include "platform/automation/automation.h"

// "Word.Application" on LibreOffice Writer: Documents, its Open, and the document's SaveAs2 and Close.
namespace automation {

bool IsWordProcessorInstalled();
Object MakeWordProcessor();

}  // namespace automation
