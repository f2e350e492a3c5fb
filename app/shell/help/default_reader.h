#pragma once

namespace rireriredor {

// After a question, makes the reader the program with which the user's desktop opens PDF files.
void SetAsDefaultPdfReader();

}  // namespace rireriredor
