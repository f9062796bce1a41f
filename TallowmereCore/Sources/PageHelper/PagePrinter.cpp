/*
 * Loads HTML under an address of its own, shifts its content to fit the pages, and prints it to
 * PDF. The steps follow one another through callbacks: start loads, arrange runs the script once
 * loading has succeeded, print makes the document, and signedDocument finishes it. Each failure
 * goes through fail, so the receiver learns of it by an empty document. The request interceptor
 * and the scheme handler have to be in place before start.
 */
#include "PagePrinter.h"

#include <QBuffer>
#include <QPageLayout>
#include <QWebEngineScript>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInfo>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineUrlRequestJob>
#include <QWebEngineUrlSchemeHandler>
#include <cstdio>
#include <utility>

#include "Document.h"

using namespace Qt::StringLiterals;

namespace {

const QUrl address(QString::fromLatin1(PagePrinter::scheme) + u":page"_s);

// Margins are rounded to whole points. These leave pages of 1052 pixels, which is what the script counts
// with.
const QPageLayout paper(QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(0, 27, 0, 26),
                        QPageLayout::Point);

// Moves everything that a page break would cut to the next page. Measures first and changes then: the places
// of later elements follow from the gaps before them.
const QString script =
    uR"((function() {
  // On paper nobody can scroll, so long names wrap. Short cells, dates and all other words stay whole.
  document.body.style.overflowWrap = 'anywhere';
  for (const cell of document.querySelectorAll('td, th')) {
    const text = cell.textContent;
    cell.style.overflowWrap = /\S{25}/.test(text) ? 'anywhere' : 'normal';
    if (text.length < 15) cell.style.whiteSpace = 'nowrap';
  }
  for (const cell of document.querySelectorAll('.kv td'))
    cell.innerHTML = cell.innerHTML.replace(/[\d.-]{10} [\d:]{8}|\d+ MB\/s/g, '<span style="white-space: nowrap">$&</span>');
  const page = 1052;
  const gaps = [];
  let moved = 0;
  for (const element of document.querySelectorAll('.avoid-break, h2, header')) {
    const box = element.getBoundingClientRect();
    const top = box.top + window.scrollY + moved;
    // A heading stays with what follows, such as the first row of its table.
    const follower = element.tagName === 'H2' && element.nextElementSibling;
    const space = follower ? (follower.rows?.[1] ?? follower).getBoundingClientRect().bottom - box.bottom : 0;
    const bottom = top + box.height + (follower ? Math.max(70, Math.min(space, page / 2)) : 0);
    if (bottom - top > page) {
      element.style.breakInside = 'auto';
      continue;
    }
    const nextPage = (Math.floor(top / page) + 1) * page;
    if (bottom <= nextPage) continue;
    gaps.push([element, nextPage - top]);
    moved += nextPage - top;
  }
  for (const [element, height] of gaps) {
    let gap = document.createElement('div');
    if (element.tagName === 'TR') {
      gap = document.createElement('tr');
      const cell = gap.insertCell();
      cell.colSpan = 20;
      cell.style.border = 'none';
      cell.style.padding = '0';
      cell.style.height = height + 'px';
    }
    gap.style.height = height + 'px';
    element.before(gap);
  }
  return gaps.length;
})())"_s;

// Blocks every request but the page itself and data URLs, so images and fonts have to be embedded
// in the HTML.
class PageOnly : public QWebEngineUrlRequestInterceptor {
    void interceptRequest(QWebEngineUrlRequestInfo& request) override {
        const QUrl url = request.requestUrl();
        request.block(url != address && url.scheme() != QLatin1String("data"));
    }
};

// Serves the page: handed over directly, it could not be larger than 2 MB.
class PageSource : public QWebEngineUrlSchemeHandler {
public:
    PageSource(const QByteArray& html, QObject* parent) : QWebEngineUrlSchemeHandler(parent), html(html) {}

    void requestStarted(QWebEngineUrlRequestJob* request) override {
        // The reply is read after this function has returned, so the buffer must live on. As a
        // child of the request it is deleted together with it.
        auto* const answer = new QBuffer(request);
        answer->setData(html);
        answer->open(QIODevice::ReadOnly);
        request->reply("text/html", answer);
    }

private:
    // A copy and not a reference: main passes a temporary, which is gone before the page is asked
    // for.
    const QByteArray html;
};

}  // namespace

// The exchange sets the flag and gives back its old value, so the call that finds it unset is
// accepted and all later ones are refused.
bool StillPage::acceptNavigationRequest(const QUrl&, NavigationType, bool) {
    return !std::exchange(hasBegun, true);
}

PagePrinter::PagePrinter(const QByteArray& html) : page(&profile) {
    profile.setUrlRequestInterceptor(new PageOnly);
    // The scheme must already be registered by then, which main does before it creates the
    // application. The printer, as parent, deletes the handler.
    profile.installUrlSchemeHandler(scheme, new PageSource(html, this));
    QWebEngineSettings& settings = *page.settings();
    settings.setAttribute(QWebEngineSettings::JavascriptEnabled, false);  // the page's; ours still runs
    settings.setAttribute(QWebEngineSettings::PluginsEnabled, false);
    settings.setFontFamily(QWebEngineSettings::SansSerifFont, u"Inter"_s);
    settings.setFontFamily(QWebEngineSettings::FixedFont, u"JetBrains Mono"_s);
    // The finished signal is what ends main's event loop, so a crash has to send it too.
    connect(&page, &QWebEnginePage::renderProcessTerminated, this, [this] { fail("the renderer crashed"); });
    // Only the first time: a page that wanted to lead elsewhere is told of later.
    connect(
        &page, &QWebEnginePage::loadFinished, this,
        [this](bool ok) { ok ? arrange() : fail("the page did not load"); }, Qt::SingleShotConnection);
}

void PagePrinter::start() {
    page.load(address);
}

// The reason goes to standard error only; main turns the empty document into exit status 1.
void PagePrinter::fail(const char* reason) {
    std::fprintf(stderr, "%s\n", reason);
    emit finished({});
}

void PagePrinter::arrange() {
    // This world is separate from the page's own scripts, and so works although JavaScript is off
    // for the page. The script returns the number of gaps, so even 0 is a valid answer, and an
    // invalid one means that it failed.
    page.runJavaScript(script, QWebEngineScript::ApplicationWorld, [this](const QVariant& gaps) {
        if (!gaps.isValid()) return fail("the page could not be measured");
        print();
    });
}

// The layout must match the script's page height: A4 has 842 points, less margins of 27 and 26
// leaves 789, and at 96 pixels for 72 points that is 1052. Changing a margin means changing the
// script as well.
void PagePrinter::print() {
    page.printToPdf([this](const QByteArray& document) { emit finished(signedDocument(document)); }, paper);
}
