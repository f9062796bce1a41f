/*
 * Ties a control to a stored value through a pair of functions, so that the control needs to know
 * neither the owner nor the field. The helpers build such pairs and keep a reference to the owner,
 * which must outlive them.
 */
#pragma once

#include "Model/AppSettings.h"

// Where a control reads its value, and where it stores what the user chooses.
template <class Value>
struct Setting {
    std::function<Value()> read;
    std::function<void(const Value&)> store;
};

// Argument is deduced apart from Value, so a getter returning QString fits a setter taking const
// QString&.
template <class Owner, class Value, class Argument>
Setting<Value> settingOf(Owner& owner, Value (Owner::*read)() const, void (Owner::*store)(Argument)) {
    return {[&owner, read] { return (owner.*read)(); },
            [&owner, store](const Value& value) { (owner.*store)(value); }};
}

// One of the copy settings, which are stored together.
template <class Value>
Setting<Value> copySetting(AppSettings& settings, Value GlobalSettings::*field) {
    return {[&settings, field] { return settings.global().*field; },
            [&settings, field](const Value& value) {
                // Copied at the moment of storing, so what other controls have stored since the
                // page was built is kept.
                GlobalSettings changed = settings.global();
                changed.*field = value;
                settings.setGlobal(changed);
            }};
}
// For values reached through methods. Both must name the same Value, so the setter takes it by
// value.
template <class Value>
Setting<Value> copySetting(AppSettings& settings, Value (GlobalSettings::*read)() const,
                           void (GlobalSettings::*write)(Value)) {
    return {[&settings, read] { return (settings.global().*read)(); },
            [&settings, write](const Value& value) {
                GlobalSettings changed = settings.global();
                (changed.*write)(value);
                settings.setGlobal(changed);
            }};
}
