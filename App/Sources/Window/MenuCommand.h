#pragma once

// What the menus ask for, besides opening pages.
enum class MenuCommand {
    addCard,
    openSettings,
    toggleAutomation,
    start,           // the first card that waits
    stopCountdowns,  // of all cards
    openLastReport,
    showLastCopies,  // in the file manager
    ejectCard,       // the one that finished last
    showIntroduction,
    showLog,
    checkForUpdates,
    quit,
};
