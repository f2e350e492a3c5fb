#pragma once

// The reader used at random, while what must hold is checked. Its arguments are told in scripts/readertool.
namespace rireriredor::walk {

int Main(int argc, char** argv);

}  // namespace rireriredor::walk
