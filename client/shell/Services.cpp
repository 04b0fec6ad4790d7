#include "client/shell/Services.h"

#include "client/shell/Secrets.h"
#include "client/shell/Session.h"
#include "shared/parcel/JSon.h"

#include <QCoreApplication>
#include <QLibrary>

using namespace Qt::StringLiterals;

namespace {

QHash<QString, Service> &replacements()
{
    static QHash<QString, Service> services;
    return services;
}

TParcel failure(const QString &text) { return { { u"msg_code"_s, QString() }, { u"msg_info"_s, text } }; }

TParcel callLibrary(const QString &service, const TParcel &request)
{
    QLibrary library(QCoreApplication::applicationDirPath() + u'/' + service);
    using RemoteProcess = bool (*)(TParcelIndex *, TParcelIndex *);
    const auto process = reinterpret_cast<RemoteProcess>(library.resolve("RemoteProcess"));
    if (!process)
        return failure(u"没有安装服务组件 "_s + service);
    TParcel lent = request, reply;
    TParcelIndex in = lent.GetParcelIndex(), out;
    if (!process(&in, &out) || out.ParcelAddr == 0 || !reply.SetParcelIndex(out))
        return failure(u"服务组件 %1 没有应答"_s.arg(service));
    return reply;
}

bool agrees(const TJSon *when, const TParcel &request)
{
    return !when || std::all_of(when->begin(), when->end(), [&](const TJSon::Member &wanted) {
        return request.text(wanted.key) == wanted.value.toString();
    });
}

} // namespace

TParcel callService(const QString &service, const QString &function, const TParcel &request)
{
    if (const Service replacement = replacements().value(service))
        return replacement(function, request);
    TParcel named = request;
    named.set(u"DLLFunctionName"_s, function);
    return callLibrary(service, named);
}

void installService(const QString &service, const Service &replacement) { replacements().insert(service, replacement); }

Service recordedService(const QString &file)
{
    return [records = TJSon::fromFile(file, true, 65001)](const QString &function, const TParcel &request) {
        if (const TJSonArray *const replies = records.OptJSonArray(function)) {
            for (const TJSonValue &each : *replies) {
                if (!each.object() || !each.object()->OptJSon(u"reply")
                    || !agrees(each.object()->OptJSon(u"when"), request))
                    continue;
                TParcel reply;
                for (const TJSon::Member &value : *each.object()->OptJSon(u"reply"))
                    reply.set(value.key, value.value.toString());
                return reply;
            }
        }
        return failure(u"没有这个请求的记录: "_s + function);
    };
}

void Get_Token(Session &session)
{
    const QString section = u"器械UDI"_s;
    const TParcel reply = callService(u"PartnerGate"_s, u"UDI_Get_Token"_s,
        { { u"appid"_s, secretSetting(session, section, u"appID"_s) },
            { u"appsecret"_s, secretSetting(session, section, u"appSecret"_s) },
            { u"Code"_s, secretSetting(session, section, u"TYSHXYDM"_s) },
            { u"URL"_s, session.setting(section, u"器械UDIToken地址"_s) } });
    if (reply.text(u"msg_code") != u"1")
        throw Refused(u"获取Token失败！"_s + reply.text(u"msg_info"));
    session.setUdiToken(reply.text(u"token"));
}
