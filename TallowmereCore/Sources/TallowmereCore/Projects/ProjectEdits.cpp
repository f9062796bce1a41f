/*
 * Merges three states of a project: the copy somebody began with, that copy after editing, and
 * what is stored now. carryEdits() starts carry() on the whole project, which goes down through
 * the fields of each record and hands lists of drives or cameras to carryList(). A value equal
 * before and after the edit leaves the stored one alone.
 */
#include "Projects/ProjectEdits.h"

namespace {

// What an entry of a list is known by.
const QString& keyOf(const ProjectDestination& drive) {
    return drive.volumeUUID;
}
const QUuid& keyOf(const CameraEntry& camera) {
    return camera.id;
}

template <class Entry>
auto find(const QList<Entry>& list, const Entry& entry) {
    return std::ranges::find_if(list, [&](const Entry& other) { return keyOf(other) == keyOf(entry); });
}

template <class Value>
void carry(const Value& before, const Value& edited, Value& stored);

// An entry that either side has removed is gone. Those that others have added come last.
template <class Entry>
void carryList(const QList<Entry>& before, const QList<Entry>& edited, QList<Entry>& stored) {
    QList<Entry> list;
    for (const Entry& entry : edited) {
        const auto old = find(before, entry), now = find(stored, entry);
        if (now != stored.cend()) {
            list << *now;
            // Where both sides added the same key, a default entry stands for the one before, so
            // just the fields that differ from the defaults are carried.
            carry(old != before.cend() ? *old : Entry(), entry, list.last());
        } else if (old == before.cend()) {
            list << entry;
        }
    }
    for (const Entry& entry : std::as_const(stored))
        if (find(before, entry) == before.cend() && find(edited, entry) == edited.cend()) list << entry;
    stored = list;
}

template <class Value>
void carry(const Value& before, const Value& edited, Value& stored) {
    if (edited == before) return;
    if constexpr (RecordType<Value>) {
        Value::eachField(
            [&](const char*, auto field) { carry(before.*field, edited.*field, stored.*field); });
    } else if constexpr (requires { keyOf(edited.first()); }) {
        carryList(before, edited, stored);
    } else {
        // Plain values, maps, optionals and lists without keys are replaced whole.
        stored = edited;
    }
}

}  // namespace

void carryEdits(const Project& before, const Project& edited, Project& stored) {
    carry(before, edited, stored);
}
