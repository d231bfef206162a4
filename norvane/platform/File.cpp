/*
 * Wraps a system file descriptor that has one owner, with -1 for none. Reads and writes pass their
 * own offset and go through `TransferAll`, which carries on after partial transfers. Failures show
 * in the results: a closed file, a short count, a size of 0 or false.
 */
#include "norvane/platform/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

namespace Norvane::Ko::detail {

namespace {

/// Repeats a transfer, which may stop short or be interrupted, until `size` bytes are through. Answers how
/// many are.
template <class Transfer>
std::size_t TransferAll(std::size_t size, const Transfer& transfer)
{
    std::size_t done = 0;
    while (done < size) {
        const ssize_t step = transfer(done);
        if (step > 0)
            done += static_cast<std::size_t>(step);
        else if (step == 0 || errno != EINTR)
            break;
    }
    return done;
}

}  // namespace

File::File(const std::filesystem::path& path, Access access)
    : descriptor_(
          open(path.c_str(), (access == Access::Read ? O_RDONLY : O_RDWR | O_CREAT) | O_CLOEXEC, 0666))
{
}

File::File(File&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}

File& File::operator=(File&& other) noexcept
{
    // The former descriptor passes to `other`, whose destructor closes it.
    std::swap(descriptor_, other.descriptor_);
    return *this;
}

File File::duplicate() const
{
    return File(fcntl(descriptor_, F_DUPFD_CLOEXEC, 0));
}

std::uint64_t File::size() const
{
    struct stat status;
    return fstat(descriptor_, &status) == 0 ? static_cast<std::uint64_t>(status.st_size) : 0;
}

std::size_t File::read(std::uint64_t offset, void* data, std::size_t size) const
{
    return TransferAll(size, [&](std::size_t done) {
        return pread(descriptor_, static_cast<char*>(data) + done, size - done,
                     static_cast<off_t>(offset + done));
    });
}

bool File::write(std::uint64_t offset, const void* data, std::size_t size)
{
    return size == TransferAll(size, [&](std::size_t done) {
               return pwrite(descriptor_, static_cast<const char*>(data) + done, size - done,
                             static_cast<off_t>(offset + done));
           });
}

bool File::close()
{
    // Forgetting the descriptor first makes a second call, such as the destructor's, harmless to a
    // file that has since received the same number.
    const int descriptor = std::exchange(descriptor_, -1);
    return descriptor < 0 || ::close(descriptor) == 0;
}

}  // namespace Norvane::Ko::detail
