/*
 * Looks at a disk image every millisecond from a thread of its own and has the kernel add or drop
 * partition 1 of the disk, following the first entry in the image's GPT.
 */
#include "Kit/PartitionReader.h"

#include <fcntl.h>
#include <linux/blkpg.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <QFile>
#include <QtEndian>

using namespace std::chrono_literals;

PartitionReader::PartitionReader(const QString& disk, const QString& image)
    : thread([this, disk, image] {
          const int device = open(QFile::encodeName(disk), O_RDONLY | O_CLOEXEC);
          QFile table(image);
          if (!table.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return;
          for (; !isOver; std::this_thread::sleep_for(1ms)) {
              table.seek(512);
              char sectors[2 * 512];  // the head of a GPT and its first entry
              if (table.read(sectors, sizeof sectors) != qint64(sizeof sectors)) continue;
              const auto first = qFromLittleEndian<qint64>(sectors + 512 + 32);
              const auto last = qFromLittleEndian<qint64>(sectors + 512 + 40);
              const bool isThere = memcmp(sectors, "EFI PART", 8) == 0 && last != 0;
              // The table counts sectors and includes the last one; the kernel wants bytes.
              // Sectors 2048 to 4095 become start 1048576 and length 1048576.
              blkpg_partition partition{first * 512, (last - first + 1) * 512, 1, {}, {}};
              blkpg_ioctl_arg change{isThere ? BLKPG_ADD_PARTITION : BLKPG_DEL_PARTITION, 0, sizeof partition,
                                     &partition};
              // An addition that repeats the last round's fails and changes nothing.
              ioctl(device, BLKPG, &change);
          }
          close(device);
      }) {}

PartitionReader::~PartitionReader() {
    isOver = true;
    thread.join();
}
