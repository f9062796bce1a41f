#pragma once

#include "Components/NoticeLine.h"
#include "Design/ListBox.h"
#include "Phones/PhoneRow.h"
#include "TallowmereRemote/RemoteServer.h"
#include "Window/ScrollPage.h"

class Button;
class FormSection;
class PhoneCode;
class Switch;

// What the phone tab of the settings shows.
struct PhoneAccess {
    using Phone = AccountClient::Phone;

    bool enabled = false, allowControl = true, allowBrowse = true;
    std::optional<RemoteServer::Status> server = RemoteServer::Status();  // none while it starts
    std::optional<QUrl> link;                                             // for phones in the same Wi-Fi
    bool hasNetwork = true;

    bool fromAnywhere = false, pushOn = true;
    bool hasAccount = false;
    std::optional<LText> relayStatus;
    bool isPairing = false;
    std::optional<QUrl> pairingLink;
    std::optional<LText> pairingError;
    std::optional<Phone> newPhone;
    QList<Phone> phones;
    std::optional<LText> phonesError;
    Date now = currentDate();
};

// The phone tab: which phones may do what, the codes by which they come in, and who is in.
class RemoteSettingsView : public ScrollPage {
    Q_OBJECT
public:
    RemoteSettingsView();
    void display(const PhoneAccess& access);

    enum class Choice { enabled, allowControl, allowBrowse, fromAnywhere, pushOn };

signals:
    void chosen(Choice choice, bool isOn);
    void newTokenRequested();  // signs out all phones in the Wi-Fi
    void pairingRequested();
    void pairingEnded();
    void newPhoneAccepted();
    void signOutRequested(const std::optional<QString>& phone);  // none: all of them

private:
    Switch* addSwitch(FormSection* section, const QString& name, Choice choice);
    void addLocal();
    void addAnywhere();
    void displayLocal(const PhoneAccess& access);
    void displayAnywhere(const PhoneAccess& access);
    void showPairing();

    QMap<Choice, Switch*> switches;
    // phones in the same Wi-Fi
    QWidget* localBlock = nullptr;
    NoticeLine* server = nullptr;
    QWidget* localPairing = nullptr;
    PhoneCode* localCode = nullptr;
    // phones anywhere
    NoticeLine* account = nullptr;
    QWidget* newPhone = nullptr;
    NoticeLine* newPhoneName = nullptr;
    QString newPhoneID;
    QWidget* pairing = nullptr;
    PhoneCode* pairingCode = nullptr;
    NoticeLine* pairingError = nullptr;
    Button* pair = nullptr;
    QWidget* paired = nullptr;
    ListBox<PhoneRow, PhoneEntry>* phones = nullptr;
    NoticeLine* phonesError = nullptr;
    NoticeLine* relay = nullptr;
};
