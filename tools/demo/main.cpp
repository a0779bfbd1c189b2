#include <cstdlib>
#include <iostream>

#include "platform/device.h"
#include "platform/files/folder_claim.h"
#include "tools/command_line.h"
#include "tools/demo/demo_device.h"
#include "tools/demo/tour.h"

namespace plotvista::demo {
namespace {

struct Options {
  bool tour = false;
  std::filesystem::path folder;
};

Result<void> Run(const Options& options) {
  const Result<std::filesystem::path> deviceFolder = DefaultDeviceFolder();
  if (!deviceFolder) return deviceFolder.Error();
  const SystemClock clock;
  Device device(*deviceFolder, clock);
  if (Result<void> prepared = device.Prepare(); !prepared) return prepared;
  if (Result<void> loaded = Registry::Instance().Load(); !loaded) return loaded;
  const Result<Descriptor> claim = ClaimFolder(*deviceFolder);
  if (!claim) return claim.Error();
  if (options.tour) return PlayTour(options.folder, std::cout);

  if (Result<void> prepared = PrepareDemoDevice(*deviceFolder, options.folder); !prepared) return prepared;
  const std::filesystem::path absolute = std::filesystem::absolute(*deviceFolder);
  std::cout << ReceiverLinkIn(absolute).string() << '\n' << CorrectionsLinkIn(absolute).string() << '\n';
  return {};
}

}  // namespace
}  // namespace plotvista::demo

int main(int argc, char** argv) {
  plotvista::demo::Options options;
  plotvista::CommandLine app("plotvista-demo", "The demonstration that ./run gives.");
  app.require_subcommand(1);
  app.add_subcommand("prepare", "Set up the device folder, and print the paths for the stand-in's two terminals")
      ->add_option("maps", options.folder, "The folder of the maps that the build made")
      ->required();
  app.add_subcommand("tour", "Run the program without a display until it has a fixed solution, and save its screens")
      ->callback([&] { options.tour = true; })
      ->add_option("pictures", options.folder, "The folder for the PNG files")
      ->required();
  CLI11_PARSE(app, argc, argv);

  const plotvista::Result<void> result = Run(options);
  if (!result) std::cerr << "plotvista-demo: " << result.Error().message << '\n';
  return result ? EXIT_SUCCESS : EXIT_FAILURE;
}
