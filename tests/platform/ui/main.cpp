/*
 * Hands the command line to RunTestsInSession and exits with its result.
 */
#include "desktop_session.h"

int main(int argc, char** argv) {
    return RunTestsInSession(argc, argv);
}
