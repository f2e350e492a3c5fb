/*
 * Builds small PDF files in memory with a correct cross-reference table, so that tests need to
 * write only the objects themselves.
 */
#pragma once

#include <cstdio>
#include <string>
#include <vector>

// A PDF file out of the texts of its objects, from number 1 on; the first one is the catalogue.
inline std::string SmallPdf(const std::vector<std::string>& objects, const std::string& trailerEntries = "") {
    std::string file = "%PDF-1.7\n", table = "0000000000 65535 f \n";
    for (size_t i = 0; i < objects.size(); ++i) {
        char entry[32];
        // The file's length so far is the object's offset: 9 for the first, behind "%PDF-1.7\n".
        // An entry must be exactly 20 bytes long.
        std::snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
        table += entry;
        file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    // Object 0 counts too, so three objects give 4.
    const std::string size = std::to_string(objects.size() + 1), start = std::to_string(file.size());
    return file + "xref\n0 " + size + "\n" + table + "trailer\n<</Size " + size + "/Root 1 0 R" + trailerEntries +
           ">>\nstartxref\n" + start + "\n%%EOF\n";
}

// /Length leaves out the line break before endstream.
inline std::string PdfStreamText(const std::string& data, const std::string& entries = "") {
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
}
