#pragma once

#include "Media/MediaPage.h"
#include "Model/AppModel.h"

// The media browser, joined to the application.
class LiveMediaPage : public MediaPage {
    Q_OBJECT
public:
    explicit LiveMediaPage(AppModel& model);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void draw();
    QList<BrowseSource> allSources() const;
    std::optional<BrowseSource> sourceAt(const QString& mountPath) const;

    AppModel& model;
    QTimer loading;  // of pictures: whoever scrolls passes many clips
};
