#include "client/shell/DeviceDatabase.h"

#include "client/shell/Secrets.h"
#include "client/shell/Services.h"
#include "client/shell/Session.h"
#include "client/shell/WebService.h"
#include "platform/widgets/Guard.h"

#include <QJsonArray>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

const QString section = u"器械UDI"_s;

ServiceCall tokenCall(const Session &session)
{
    return { u"PartnerGate"_s, u"UDI_Get_Token"_s,
        { { u"appid"_s, secretSetting(session, section, u"appID"_s) },
            { u"appsecret"_s, secretSetting(session, section, u"appSecret"_s) },
            { u"Code"_s, secretSetting(session, section, u"TYSHXYDM"_s) },
            { u"URL"_s, session.setting(section, u"器械UDIToken地址"_s) } } };
}

QString takeToken(Session &session, const TParcel &reply)
{
    if (reply.text(u"msg_code") != u"1")
        throw Refused(u"获取Token失败！"_s + reply.text(u"msg_info"));
    session.setUdiToken(reply.text(u"token"));
    return reply.text(u"token");
}

// What it says of a product, by the names that windows know.
TParcel productIn(const QJsonObject &answer)
{
    const QJsonObject data = answer.value(u"dataSet"_s).toObject();
    const QJsonArray devices = data.value(u"deviceInfo"_s).toArray();
    if (devices.isEmpty())
        return { { u"msg_code"_s, u"300"_s } };
    const QJsonObject device = devices.last().toObject();
    TParcel product;
    const auto take
        = [&](const QString &name, const QString &key) { product.set(name, device.value(key).toVariant().toString()); };
    take(u"spmch"_s, u"cpmctymc"_s);
    take(u"suming"_s, u"spmc"_s);
    take(u"shpgg"_s, u"ggxh"_s);
    take(u"leibie"_s, u"cplx"_s);
    take(u"zhuc"_s, u"zczbhhzbapzbh"_s);
    for (const QString &key :
        u"tyshxydm cgzmraqxgxx cpms scbssfbhsxrq scbssfbhscrq scbssfbhph scbssfbhxlh ylqxzcrbarmc "
        "zxxsdycpbs hchzsb mjfs syqsfxyjxmj ybbm"_s.split(u' '))
        take(key, key);
    product.set(
        u"dw"_s, data.value(u"packingInfo"_s).toArray().first().toObject().value(u"cpbzjb"_s).toVariant().toString());
    return product;
}

} // namespace

TParcel callDeviceDatabase(const QString &function, const TParcel &request)
{
    QJsonObject question;
    QList<std::pair<QByteArray, QByteArray>> headers{ { "Content-Type", "application/x-www-form-urlencoded" },
        { "charset", "utf-8" } };
    if (function == u"UDI_Get_Token") {
        question = { { u"appId"_s, request.text(u"appid") }, { u"appSecret"_s, request.text(u"appsecret") },
            { u"TYSHXYDM"_s, request.text(u"Code") } };
    } else if (function == u"UDI_D003") {
        question = { { u"ZXXSDYCPBS"_s, request.text(u"ZXXSDYCPBS") } };
        headers.append({ "accessToken", request.text(u"accessToken").toUtf8() });
    }
    const WebAnswer answer = askWeb(request.text(u"URL"), question, headers);
    if (!answer.problem.isEmpty())
        return { { u"msg_code"_s, QString() }, { u"msg_info"_s, answer.problem } };

    const QString code = answer.values.value(u"returnCode"_s).toVariant().toString();
    TParcel reply;
    if (code == u"1" && function == u"UDI_D003")
        reply = productIn(answer.values);
    else if (code == u"1" && function == u"UDI_Get_Token")
        reply.set(u"token"_s, answer.values.value(u"accessToken"_s).toString());
    if (!reply.has(u"msg_code"))
        reply.set(u"msg_code"_s, code);
    reply.set(u"msg_info"_s, answer.values.value(u"returnMsg"_s).toString());
    return reply;
}

// A token ends some hours after the start of the program, and whenever settings change: then there is a new one.
TParcel askDeviceDatabase(QWidget *at, Session &session, const QString &identifier)
{
    const auto newToken = [&] { return takeToken(session, askService(at, tokenCall(session))); };
    const auto askFor = [&](const QString &token) {
        return askService(at,
            { u"PartnerGate"_s, u"UDI_D003"_s,
                { { u"ZXXSDYCPBS"_s, identifier }, { u"accessToken"_s, token },
                    { u"URL"_s, session.setting(section, u"器械UDID003"_s) } } });
    };
    const QStringList answered{ u"1"_s, u"300"_s };
    const QString known = session.udiToken();
    const bool isFirst = known.isEmpty() && !secretSetting(session, section, u"appID"_s).isEmpty();
    TParcel reply = askFor(isFirst ? newToken() : known);
    if (const QString code = reply.text(u"msg_code"); !isFirst && !code.isEmpty() && !answered.contains(code))
        reply = askFor(newToken());
    if (!answered.contains(reply.text(u"msg_code")))
        throw Refused(u"获取UDI详细信息失败！"_s + reply.text(u"msg_info"));
    return reply;
}

void Get_Token(QWidget *at, Session &session)
{
    callService(at, tokenCall(session),
        [at, &session](const TParcel &reply) { guarded(at, [&] { takeToken(session, reply); }); });
}

bool isDeviceDatabaseThere(QWidget *at, const QString &address)
{
    return askService(at, { u"PartnerGate"_s, u"UDI_NetTest"_s, { { u"URL"_s, address } } }).text(u"msg_code") == u"1";
}
