#pragma once

#include <QJsonObject>
#include <QUrl>

struct WebAnswer
{
    QJsonObject values = {};
    QString problem = {}; // in words, when there is no answer, or none that makes sense
};

// Sends a JSON object to an address and waits for the one that comes back: nothing for the thread of a window.
WebAnswer askWeb(const QUrl &address, const QJsonObject &question,
    const QList<std::pair<QByteArray, QByteArray>> &headers = { { "Content-Type", "application/json" } });
