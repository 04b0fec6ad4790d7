#pragma once

#include "shared/parcel/Parcel.h"

class Session;

// Services outside the shop: the database of medical devices, the drug trace platform, payments. Each is a library
// beside the program, as PartnerGate, that takes a parcel and gives one back. The reply always tells how it went:
// `msg_code` as the service has it, `msg_info` in words.
//
//     const TParcel reply = callService(u"PartnerGate"_s, u"UDI_NetTest"_s, { { u"URL"_s, address } });
//     if (reply.text(u"msg_code") != u"1")
//         throw Refused(u"网络测试失败！"_s + reply.text(u"msg_info"));
//
// Where a service isn't installed, or gives no answer, msg_code is empty and msg_info says so.
TParcel callService(const QString &service, const QString &function, const TParcel &request);

// Another one in its place, until the end of the run.
using Service = std::function<TParcel(const QString &function, const TParcel &request)>;
void installService(const QString &service, const Service &replacement);

// Replies from a JSON file, for tests and for trying things out:
//     { "UDI_D003": [ { "when": { "ZXXSDYCPBS": "06901234567892" }, "reply": { "msg_code": "1", "cpmctymc": "..." } } ]
//     }
// The first one whose `when` agrees with the request is given; without a `when`, any request will do.
Service recordedService(const QString &file);

// Asks the database of medical devices for the token that its queries need; session.udiToken() has it then.
void Get_Token(Session &session);
