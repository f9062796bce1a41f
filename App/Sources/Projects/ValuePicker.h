#pragma once

#include <QComboBox>

// Lets the user choose one of a few values.
//
//     picker->offer({{ReportLanguage::de, u"Deutsch"_s}, {ReportLanguage::en, u"English"_s}});
//     picker->onChosen = [this](ReportLanguage language) { … };
template <class Value>
class ValuePicker : public QComboBox {
public:
    struct Choice {
        Value value;
        QString text;
        bool operator==(const Choice&) const = default;
    };

    ValuePicker() {
        setSizeAdjustPolicy(AdjustToContents);  // no choice is ever cut
        connect(this, &QComboBox::activated, this, [this](int index) {
            if (onChosen) onChosen(choices[index].value);
        });
    }

    void offer(const QList<Choice>& next) {
        if (next == choices) return;
        choices = next;
        clear();
        for (const Choice& choice : next) addItem(choice.text);
    }

    void display(const Value& value) { setCurrentIndex(indexOf(value)); }

    const Value& value() const { return choices[currentIndex()].value; }

    int indexOf(const Value& value) const {
        const auto found = std::ranges::find(choices, value, &Choice::value);
        return found == choices.end() ? -1 : int(found - choices.begin());
    }

    std::function<void(const Value&)> onChosen;  // by the user

private:
    QList<Choice> choices;
};
