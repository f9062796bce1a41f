#pragma once

#include <QWebEngineProfile>
#include <QWebEngineView>
#include <functional>

// A phone's browser without a phone: the page in its size, in the light or the dark.
class PhoneBrowser {
public:
    enum class Light { dark, bright };

    PhoneBrowser(const QString& language, Light light);
    ~PhoneBrowser();

    void open(const QUrl& url);
    QVariant run(const QString& script);
    // Taps what shows exactly this text; false when there is nothing, or it can't be tapped.
    bool tap(const QString& text);
    QString text();  // all that can be read
    // Both wait, at most 20 s.
    bool shows(const QString& text);
    bool until(const std::function<bool()>& holds);

    // Puts the phone to sleep and wakes it up.
    void setAwake(bool awake);

    enum class Hold { upright, sideways };
    void turn(Hold hold);

    // Keeps a picture for people, in the folder "pictures" of the build.
    void photograph(const QString& name);

private:
    void dress();

    const QString language;
    const Light light;
    QWebEngineProfile profile;
    QWebEnginePage page;
    QWebEngineView view;
};
