#pragma once

// How MediaHelper and ProxyHelper end. Small numbers are those of signals.
enum HelperStatus {
    helperDone = 0,
    helperNoMedia = 100,     // no media file, or for a proxy: one without pictures
    helperBadRequest = 101,  // not asked properly
    helperFailed = 102,  // nothing is known of the file: it could not be read, or there was not enough memory
};
