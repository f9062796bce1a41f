#pragma once

#include "Settings/AccountContent.h"
#include "Window/ScrollPage.h"

class AppModel;
class Button;
class FormSection;
class Label;

// The account on the web: signing in and out, and what the account does for the user.
class AccountSettings : public ScrollPage {
    Q_OBJECT
public:
    AccountSettings();
    static AccountSettings* live(AppModel& model);

    void display(const AccountContent& content);

signals:
    void signInRequested();
    void signOutRequested();
    void refreshRequested();
    void pageRequested();      // the account's, in the browser
    void deletionRequested();  // there as well

private:
    void addAccount();
    void addSignIn();
    Label* addFact(const QString& name);
    Button* addButton(QLayout* row, const QString& text, void (AccountSettings::*request)());

    NoticeLine* signedIn;
    NoticeLine* notice;
    FormSection* account;
    Label* storage;
    Label* mailFrom;
    Label* recipients;
    Label* waiting;
    Label* uploadError;
    Button* page;
    Button* deletion;
    FormSection* signIn;
    QWidget* signInRow;
    Label* noServer;
    Label* signInHint;
    Label* status;
};
