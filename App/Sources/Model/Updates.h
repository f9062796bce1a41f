#pragma once

#include "Account/UpdateCheck.h"
#include "Model/AppMessage.h"
#include "Model/Notifier.h"

// Finds newer versions of the application, loads one when the user wants it, and lets it take the place of
// the running one when nothing is copied.
class Updates : public Observable {
    Q_OBJECT
public:
    enum class Occasion { start, timer, user };  // why it is looked for a newer version
    struct Stage {
        enum Kind { idle, downloading, ready, failed } kind = idle;
        QString folder;  // ready: the checked new version
        LText failure;
        bool operator==(const Stage&) const = default;
    };

    Updates(AppMessage& message, Notifier& notifier, std::function<bool()> copiesBusy);
    ~Updates() override;

    void start();  // once, with the application: tells whether an update worked, and looks for the next one
    void check(Occasion occasion);
    void download();
    void install();  // asks to quit; end() does the rest
    void dismiss();  // this version is not offered any more, unless the user asks

    const std::optional<UpdateCheck::Info>& update() const { return update_; }
    const Stage& stage() const { return stage_; }
    bool isDismissed() const;
    bool canInstall() const { return canInstall_; }  // else it has to be loaded in the browser

    // The sheet about the new version: whether it should be open, and whether the user waits for it.
    bool wantsSheet() const { return wantsSheet_; }
    bool isSheetAskedFor() const { return isSheetAskedFor_; }
    void openSheet();
    void closeSheet();

    // The user lets the program end. When that is for the new version, it is put in place then and started;
    // should that be impossible, the program goes on and says why.
    void end();
    void stay();  // the user goes on working: the next end is an ordinary one

signals:
    void quitRequested();  // to install the new version

private:
    struct Answer {
        std::optional<UpdateCheck::Info> update;
        bool canInstall = false;
    };
    void tellResult();
    static std::optional<Answer> ask(const std::shared_ptr<CancelToken>& cancel);
    void take(const Answer& answer);
    void tell(Occasion occasion);
    void announce(Occasion occasion);
    void setStage(const Stage& stage);
    void showSheet(bool isAskedFor);
    void swap();
    void refuseWhileCopying();
    bool isKept() const { return stage_.kind == Stage::downloading || stage_.kind == Stage::ready; }

    AppMessage& message;
    Notifier& notifier;
    const std::function<bool()> copiesBusy;
    const std::shared_ptr<CancelToken> stopped = std::make_shared<CancelToken>();
    std::optional<UpdateCheck::Info> update_;
    Stage stage_;
    bool canInstall_ = false;
    bool wantsSheet_ = false, isSheetAskedFor_ = false;
    bool installsAtEnd = false;  // if the user lets the program end now
    bool isSwapping = false;     // a script is being started, or waits for the end of the program
};
