#include "client/shell/WebService.h"

#include <QEventLoop>
#include <QJsonDocument>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// When a connection breaks, Qt begins the question anew by itself. It may be a payment: only who asks may ask again.
class OnlyOnce : public QIODevice
{
public:
    explicit OnlyOnce(const QByteArray &text)
        : m_text(text)
    {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return m_text.size(); }
    bool reset() override { return false; }

protected:
    qint64 readData(char *to, qint64 most) override
    {
        const qint64 count = std::min(most, m_text.size() - pos());
        std::copy_n(m_text.cbegin() + pos(), count, to);
        return count;
    }
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    const QByteArray m_text;
};

} // namespace

WebAnswer askWeb(
    const QUrl &address, const QJsonObject &question, const QList<std::pair<QByteArray, QByteArray>> &headers)
{
    QNetworkAccessManager network;
    QNetworkRequest request(address);
    request.setTransferTimeout(30000);
    for (const auto &[name, value] : headers)
        request.setRawHeader(name, value);
    OnlyOnce body(QJsonDocument(question).toJson(QJsonDocument::Compact));
    const std::unique_ptr<QNetworkReply> reply(network.post(request, &body));
    QEventLoop wait;
    QObject::connect(reply.get(), &QNetworkReply::finished, &wait, &QEventLoop::quit);
    // Nobody waits longer or has a use for more, and an answer without end would fill the memory.
    QTimer::singleShot(120s, reply.get(), &QNetworkReply::abort);
    QObject::connect(reply.get(), &QNetworkReply::readyRead, reply.get(), [&reply] {
        if (reply->bytesAvailable() > 16'000'000)
            reply->abort();
    });
    wait.exec();
    if (reply->error() != QNetworkReply::NoError)
        return { .problem = u"服务没有应答，请检查网络和服务地址"_s };
    const QJsonDocument answer = QJsonDocument::fromJson(reply->readAll());
    if (!answer.isObject())
        return { .problem = u"服务的应答无法识别，请检查服务地址"_s };
    return { .values = answer.object() };
}
