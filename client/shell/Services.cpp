#include "client/shell/Services.h"

#include "client/shell/DeviceDatabase.h"
#include "client/shell/PaymentService.h"
#include "client/shell/RecordedAnswers.h"
#include "client/shell/Session.h"
#include "client/shell/WebService.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Errors.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Progress.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QHostAddress>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLibrary>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString payments = u"VZ_PayNew"_s;
const QString noPayments = u"还没有连接支付平台，请先在系统设置里填写“支付服务地址”"_s;

struct Place
{
    Service ask;
    std::shared_ptr<std::mutex> line = {}; // of those that take one call at a time
    bool isSimulated = false;
    bool isMissing = false; // and nothing may be simulated instead
    QString address = {}; // as the setting has it
};

QHash<QString, Place> &places()
{
    static QHash<QString, Place> places;
    return places;
}

std::function<void(const QString &)> &serviceLog()
{
    static std::function<void(const QString &)> log;
    return log;
}

TParcel silence(const QString &why) { return { { u"msg_code"_s, QString() }, { u"msg_info"_s, why } }; }

// As people call what it is for.
QString nameOf(const QString &service)
{
    static const QHash<QString, QString> names{ { u"VZ_DurUdurir"_s, u"药品追溯"_s },
        { u"PartnerGate"_s, u"器械UDI"_s }, { u"VZ_CloudGetInfo"_s, u"云资料库"_s }, { u"VZ_LMYUN"_s, u"云服务"_s },
        { u"VZ_PayNew"_s, u"移动支付"_s } };
    return names.value(service, service);
}

TParcel callLibrary(const QString &service, const QString &function, const TParcel &request)
{
    QLibrary library(QCoreApplication::applicationDirPath() + u'/' + service);
    using RemoteProcess = bool (*)(TParcelIndex *, TParcelIndex *);
    const auto process = reinterpret_cast<RemoteProcess>(library.resolve("RemoteProcess"));
    if (!process)
        return silence(u"没有安装服务组件“%1”"_s.arg(nameOf(service)));
    TParcel lent = request, reply;
    lent.set(u"DLLFunctionName"_s, function);
    TParcelIndex in = lent.GetParcelIndex(), out;
    if (!process(&in, &out) || out.ParcelAddr == 0 || !reply.SetParcelIndex(out))
        return silence(u"服务组件“%1”没有应答"_s.arg(nameOf(service)));
    return reply;
}

// A list or an object inside the answer stays JSON.
TParcel post(const QString &address, const QString &function, const TParcel &request)
{
    QJsonObject texts;
    for (const Goods &goods : request)
        texts.insert(goods.name, goods.value().toString());
    const WebAnswer answer = askWeb(address + u'/' + function, texts);
    if (!answer.problem.isEmpty())
        return silence(answer.problem);
    TParcel parcel;
    for (auto value = answer.values.begin(); value != answer.values.end(); ++value) {
        const QJsonDocument inner
            = value->isArray() ? QJsonDocument(value->toArray()) : QJsonDocument(value->toObject());
        const bool isPlain = !value->isArray() && !value->isObject();
        parcel.set(value.key(),
            isPlain ? value->toVariant().toString() : QString::fromUtf8(inner.toJson(QJsonDocument::Compact)));
    }
    return parcel;
}

Place placeOf(const QString &service)
{
    if (!places().contains(service))
        placeService(service, {});
    return places().value(service);
}

} // namespace

void callService(QObject *at, const ServiceCall &call, const std::function<void(const TParcel &reply)> &answered)
{
    auto *const open = new QObject(at); // as long as it lives, an answer is wanted
    QElapsedTimer since;
    since.start();
    const auto finish = [answered, open = QPointer(open), since, function = call.function](const TParcel &reply) {
        if (!open)
            return;
        delete open;
        if (serviceLog())
            serviceLog()(u"%1: %2, %3 ms"_s.arg(function, reply.text(u"msg_code")).arg(since.elapsed()));
        answered(reply);
    };
    QTimer::singleShot(call.limit, open, [finish, limit = call.limit] {
        finish(silence(u"%1 秒内没有应答"_s.arg(std::chrono::ceil<std::chrono::seconds>(limit).count())));
    });
    // Who hangs can't be stopped. The thread belongs to nobody, so the end of the program doesn't wait for it.
    std::thread([call, finish, place = placeOf(call.service)] {
        const auto turn = place.line ? std::unique_lock(*place.line) : std::unique_lock<std::mutex>();
        const TParcel reply = place.ask(call.function, call.request);
        if (qApp)
            soon(qApp, [finish, reply] { finish(reply); });
    }).detach();
}

TParcel askService(QWidget *at, const ServiceCall &call)
{
    std::optional<TParcel> reply;
    QObject here;
    callService(&here, call, [&](const TParcel &got) { reply = got; });
    Progress progress(at, call.doing, Progress::CanCancel);
    progress.waitFor([&] { return reply.has_value(); });
    return *reply;
}

TParcel askTracePlatform(QWidget *at, const QString &function, const TParcel &request)
{
    const TParcel reply = askService(at,
        { .service = u"VZ_DurUdurir"_s,
            .function = u"drugtrace_lsyd_"_s + function,
            .request = request,
            .doing = u"正在查询码上放心平台..."_s,
            .limit = 15s });
    checkTraceReply(reply);
    return reply;
}

void checkTraceReply(const TParcel &reply)
{
    const QString code = reply.text(u"msg_code"), said = reply.text(u"msg_info");
    if (code != u"SUCCESS")
        throw Refused(said.isEmpty() ? u"追溯平台没有接受请求"_s : said, code);
    if (const QString result = reply.text(u"result_jsontext");
        !result.isEmpty() && !QJsonDocument::fromJson(result.toUtf8()).isObject())
        throw Refused(u"追溯平台的应答无法识别，请稍后再试"_s);
}

Refused withCompanyAdvice(const Refused &refused, const QString &place)
{
    if (!refused.text.contains(u"企业"))
        return refused;
    const QString advice = u"\n码上放心企业名称设置错误"_s;
    return Refused(refused.text + (place.isEmpty() ? advice : advice + u"，"_s + place), refused.code);
}

void placeServices(const Session &session)
{
    const auto place
        = [&](const QString &service, const QString &section, const QString &name, const QString &answers) {
              const QString address = session.setting(section, name).trimmed();
              placeService(service, address.isEmpty() ? u":/answers/"_s + answers : address);
          };
    places().remove(payments);
    placePayments(session);
    place(u"VZ_DurUdurir"_s, u"码上放心"_s, u"追溯平台地址"_s, u"trace.json"_s);
    place(u"VZ_CloudGetInfo"_s, u"外部服务"_s, u"云资料地址"_s, u"cloud.json"_s);
    placeService(u"VZ_LMYUN"_s, session.setting(u"外部服务"_s, u"语音服务地址"_s).trimmed());
    // Each request to the database of medical devices names its address.
    placeService(u"PartnerGate"_s, u":/answers/devices.json"_s);
    Place &devices = places()[u"PartnerGate"_s];
    devices.isSimulated = session.setting(u"器械UDI"_s, u"器械UDID003"_s).isEmpty();
    devices.ask = [simulated = devices.ask](const QString &function, const TParcel &request) {
        return (request.text(u"URL").isEmpty() ? simulated : callDeviceDatabase)(function, request);
    };
}

void placePayments(const Session &session)
{
    const Rows rows = session.database().run(
        u"select setting('支付设置', '支付服务地址') as address, is_example() as is_example"_s);
    const QString address = rows.first().text(u"address");
    if (const auto now = places().constFind(payments); now != places().cend() && now->address == address)
        return;
    if (const QString fault = faultOfPaymentAddress(address); !fault.isEmpty())
        installService(payments, [fault](const QString &, const TParcel &) { return silence(fault); });
    else
        placeService(payments, address.isEmpty() ? u":/answers/payments.json"_s : address);
    Place &place = places()[payments];
    place.address = address;
    if (place.isSimulated && !rows.first().value(u"is_example").toBool()) {
        place.ask = [](const QString &, const TParcel &) { return silence(noPayments); };
        place.isMissing = true;
    }
}

void requirePayments(const Session &session)
{
    placePayments(session);
    if (placeOf(payments).isMissing)
        throw Refused(noPayments + u"。\n在那以前不能用手机收款或退款，请改用其他方式"_s);
}

QString faultOfPaymentAddress(const QString &place)
{
    const QUrl address(place);
    const bool isSafe = !place.startsWith(u"http") || address.scheme() == u"https" || address.host() == u"localhost"
        || QHostAddress(address.host()).isLoopback();
    return isSafe ? QString() : u"支付服务地址必须以 https:// 开头"_s;
}

void placeService(const QString &service, const QString &place)
{
    const auto line = places().value(service).line; // somebody may stand in it
    if (place.startsWith(u"http")) {
        installService(service,
            [place](const QString &function, const TParcel &request) { return post(place, function, request); });
    } else if (place.endsWith(u".json")) {
        const auto answers
            = std::make_shared<RecordedAnswers>(place, dataFolder() + u"/simulated-"_s + service + u".json"_s);
        installService(service,
            [answers](const QString &function, const TParcel &request) { return (*answers)(function, request); });
        places()[service].isSimulated = true;
    } else {
        const QString library = place.isEmpty() ? service : place;
        installService(service, [library](const QString &function, const TParcel &request) {
            return callLibrary(library, function, request);
        });
        places()[service].line = line ? line : std::make_shared<std::mutex>();
    }
}

QString simulationNote(const QString &service)
{
    static const QHash<QString, QString> addresses{ { payments, u"支付服务地址"_s },
        { u"VZ_DurUdurir"_s, u"追溯平台地址"_s }, { u"VZ_CloudGetInfo"_s, u"云资料地址"_s } };
    if (!placeOf(service).isSimulated)
        return {};
    if (placeOf(service).isMissing)
        return noPayments;
    const QString address = addresses.value(service);
    return u"模拟服务：没有连接外部平台"_s
        + (address.isEmpty() ? QString() : u"，请先在系统设置里填写“%1”"_s.arg(address));
}

void refuseSimulated(const QString &service)
{
    if (const QString note = simulationNote(service); !note.isEmpty())
        throw Refused(note + u"。\n示例内容只供查看，不能保存使用。"_s);
}

void setServiceLog(const std::function<void(const QString &line)> &log) { serviceLog() = log; }

void installService(const QString &service, const Service &replacement) { places().insert(service, { replacement }); }
