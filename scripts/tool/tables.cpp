/*
 * Prints a line for each group of rows that is weighed as a possible table, with the verdict and
 * the signs behind it. The watcher has to be set before BlocksOf runs, because the lines are
 * printed from its calls during that analysis and the blocks themselves are not used.
 */
#include <cstdio>
#include <string>

#include "document_blocks.h"
#include "engine/blocks/tables/table_proof.h"
#include "platform/base/text.h"
#include "verbs.h"

using namespace tavro;

void Tables(Arguments arguments) {
    WatchWeighedTables([](const WeighedTable& table) {
        const bool isTable = table.signs.AreOfTable();
        std::string names;
        const auto add = [&](const auto& signs) {
            for (const TableSign& sign : signs) {
                if (sign.isThere) names += std::string(names.empty() ? "" : ", ") + sign.name;
            }
        };
        // Names only the signs that back the verdict: proofs for a table, objections otherwise.
        if (isTable)
            add(table.signs.proofs);
        else
            add(table.signs.against);
        std::string first;
        for (const PageTextCell& cell : table.rows.front()->cells)
            first += (first.empty() ? "" : " | ") + base::EncodeUtf8(cell.text);
        std::printf("page %d, %zu rows from \"%s\": %s: %s\n", table.sheet.page, table.rows.size(), first.c_str(),
                    isTable ? "a table" : "none", names.empty() ? "nothing proves it" : names.c_str());
    });
    BlocksOf(arguments[0], arguments.size() > 1 ? arguments[1] : nullptr);
}
