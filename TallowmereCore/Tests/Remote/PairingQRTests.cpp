/*
 * Checks the pairing code by having zbarimg read the saved image back, and then its size and
 * reuse.
 */
#include "TallowmereRemote/PairingQR.h"

#include <gtest/gtest.h>

#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"

namespace {

TEST(PairingQR, isReadByAnotherProgram) {
    const TemporaryFolder folder;
    const QUrl url(u"http://192.168.1.20:8787/pair?k=Zk3-9_aBcDeFgHiJkLmNoPqRsTuVwXyZ0123456789A"_s);
    const QImage image = PairingQR::image(url, 220);
    ASSERT_TRUE(image.save(folder.path(u"code.png"_s)));
    EXPECT_EQ(runTool(u"zbarimg"_s, {u"-q"_s, u"--raw"_s, folder.path(u"code.png"_s)}).trimmed(),
              url.toEncoded());

    // Modules cover whole pixels, so the image may be narrower than asked.
    EXPECT_TRUE(image.width() <= 220 && image.width() > 110 && image.width() == image.height());
    // Equal keys show that the same image is returned again.
    EXPECT_EQ(PairingQR::image(url, 220.7).cacheKey(), image.cacheKey());
    EXPECT_LT(PairingQR::image(url, 10).width(), 60);  // a pixel for each module, and no less
}

}  // namespace
