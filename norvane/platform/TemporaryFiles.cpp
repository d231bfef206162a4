#include "norvane/platform/TemporaryFiles.h"

#include <unistd.h>

#include <cstdlib>
#include <string>
#include <system_error>

namespace Norvane::Ko::detail {

std::filesystem::path CreateTemporaryFile()
{
    std::error_code error;
    std::string name = std::filesystem::temp_directory_path(error) / "PNTXXXXXX";
    if (error) return {};
    const int descriptor = mkstemp(name.data());
    if (descriptor < 0) return {};
    close(descriptor);
    return name;
}

}  // namespace Norvane::Ko::detail
