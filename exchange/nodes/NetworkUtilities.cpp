#include "exchange/nodes/NetworkUtilities.h"

#include "exchange/nodes/TaskCommit.h"

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkInterface>
#include <QNetworkReply>

using namespace Qt::StringLiterals;

constexpr int JsonCallLimit = 30'000;

QString GetMacFromIP(const QString &localIp)
{
    for (const QNetworkInterface &adapter : QNetworkInterface::allInterfaces())
        if (!adapter.addressEntries().isEmpty() && adapter.addressEntries().first().ip().toString() == localIp)
            return adapter.hardwareAddress().toUpper().replace(u':', u'-');
    return {};
}

bool JsonCall(const QString &url, const TJSon &input, TJSonArray &output, QString &error)
{
    QNetworkAccessManager manager;
    manager.setTransferTimeout(JsonCallLimit);
    QNetworkRequest request{ QUrl(url) };
    request.setHeader(QNetworkRequest::ContentTypeHeader, u"application/json"_s);
    const std::unique_ptr<QNetworkReply> reply(manager.post(request, input.toString().toUtf8()));
    QEventLoop loop;
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    if (!reply->isFinished())
        loop.exec(QEventLoop::ExcludeUserInputEvents);

    if (reply->error() != QNetworkReply::NoError) {
        error = u"[QNetworkReply]-"_s + reply->errorString();
        return false;
    }
    const QByteArray body = reply->readAll();
    if (body.isEmpty())
        return false;
    try {
        output = TJSonArray(QString::fromUtf8(body));
        return true;
    } catch (const ParcelError &fault) {
        output = {};
        error = described(fault);
        return false;
    }
}
