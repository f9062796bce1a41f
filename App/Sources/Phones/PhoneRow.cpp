#include "Phones/PhoneRow.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Support/DateText.h"

PhoneEntry PhoneEntry::of(const AccountClient::Phone& phone, Date now) {
    PhoneEntry entry{phone.id, phone.name.value_or(QString()), {}};
    if (entry.name.isEmpty()) entry.name = ui(u"Handy"_s, u"Phone"_s);
    if (phone.lastSeen) entry.lastSeen = DateText::ago(dateFromSeconds(*phone.lastSeen), now, uiLanguage());
    return entry;
}

PhoneRow::PhoneRow()
    : name(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      lastSeen(new Label(DS::caption, DS::textSecondary)) {
    auto* row = rowIn(this, 8);
    row->addWidget(name);
    row->addWidget(lastSeen);
    row->addStretch();
    auto* signOut = new Button(ui(u"Abmelden"_s, u"Sign out"_s));
    connect(signOut, &QPushButton::clicked, this, &PhoneRow::signOutRequested);
    row->addWidget(signOut);
}

void PhoneRow::display(const PhoneEntry& phone) {
    name->display(phone.name);
    lastSeen->display(phone.lastSeen);
}
