#include "exchange/parcel/Parcel.h"

using namespace Qt::StringLiterals;

// A service as another company might deliver it: it answers with what it was asked.
extern "C" Q_DECL_EXPORT bool RemoteProcess(TParcelIndex *in, TParcelIndex *out)
{
    TParcel request;
    request.SetParcelIndex(*in);
    TParcel reply{ { u"msg_code"_s, u"1"_s },
        { u"msg_info"_s, request.text(u"DLLFunctionName") + request.text(u"said") } };
    *out = reply.GetParcelIndex();
    reply.ClearParcelIndex();
    request.ClearParcelIndex();
    return true;
}
