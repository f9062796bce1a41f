#pragma once

#include <QWidget>
#include <functional>

// A state of the application that is painted into PNG files, in both languages, light and dark. Each screen
// has a small file with its scenes here:
//
//     const Scene copying(u"today-copying"_s, [] { return new …; });
struct Scene {
    using Make = std::function<QWidget*()>;

    // The height is what the content needs at each width.
    Scene(const QString& name, Make make, const QList<int>& widths = {980});

    QString name;
    Make make;
    QList<int> widths;

    static QList<const Scene*>& all();
};
