#pragma once

#include "Volumes/VolumeProvider.h"

// Runs the whole application against a folder that is thrown away afterwards, and against disk images instead
// of real cards and drives. Off unless a test sets the folder, before anything else is made.
namespace TestProfile {

void setDirectory(const std::optional<QString>& folder);
std::optional<QString> directory();
bool isOn();

// Moves the application's own files into the folder.
void prepareStorage();

// What is mounted; in the test profile only disk images that lie in the folder.
std::shared_ptr<VolumeProvider> volumeProvider();
bool covers(const QString& mountPath);  // always, unless it is the drive of another test

// Where the phone remote listens in tests: "-testRemotePort 9100" among the arguments.
std::optional<quint16> remotePort();
std::optional<quint16> remotePort(const QStringList& arguments);

}  // namespace TestProfile
