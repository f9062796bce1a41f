// Lets two folders of one file system change places in one step: SwapHelper NEW INSTALLED
//
// Without it, an update that is cut off between two renames would leave no application behind. The new folder
// is flushed first, or a power cut could leave empty files under the name.
#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

int main(int argc, char** argv) {
    if (argc != 3) return 2;
    const int folder = open(argv[1], O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0 || syncfs(folder) != 0 ||
        renameat2(AT_FDCWD, argv[1], AT_FDCWD, argv[2], RENAME_EXCHANGE) != 0) {
        perror(argv[1]);
        return 1;
    }
    syncfs(folder);
}
