/*
 * Rewrites a PDF in memory with a new information dictionary, and returns an empty array when the
 * document cannot be read or written.
 */
#include "Document.h"

#include <cstdio>
#include <qpdf/Buffer.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFWriter.hh>

QByteArray signedDocument(const QByteArray& pdf) {
    try {
        QPDF document;
        document.processMemoryFile("report", pdf.constData(), size_t(pdf.size()));
        QPDFObjectHandle about = QPDFObjectHandle::newDictionary();
        about.replaceKey("/Creator", QPDFObjectHandle::newUnicodeString("Vasterline"));
        // The trailer's entry is replaced as a whole, not merged, so nothing of the former
        // dictionary is reachable through it.
        document.getTrailer().replaceKey("/Info", document.makeIndirectObject(about));
        QPDFWriter writer(document);
        writer.setOutputMemory();
        writer.write();
        const auto buffer = writer.getBufferSharedPointer();
        return QByteArray(reinterpret_cast<const char*>(buffer->getBuffer()), qsizetype(buffer->getSize()));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return {};
    }
}
