#pragma once

namespace rireriredor {

bool PreferencesDialog();  // whether the user confirmed it: then the settings are written and in force

}  // namespace rireriredor
