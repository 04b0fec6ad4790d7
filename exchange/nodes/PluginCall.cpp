#include "exchange/nodes/PluginCall.h"

#include "exchange/parcel/Errors.h"

using namespace Qt::StringLiterals;

PluginResult callPlugin(const PluginCall &call, const TParcel &input, TParcel &output)
{
    if (trimmedName(call.targetNodeId).isEmpty() || !call.connection || !call.connection->Connected)
        return { PluginResult::NotReady };
    TUserConnection &connection = *call.connection;
    const QString mode = connection.CompressMode;
    const auto packed = CompressStream(mode, input.SaveToStream());
    if (!packed)
        return { PluginResult::NotPacked, u"Invalid return data."_s };

    TParcel parcel;
    try {
        connection.PutAuthInfo(parcel, call.targetNodeId);
        put(parcel,
            { { u"TaskId"_s, 53 }, { u"PluginId"_s, call.pluginId, TaskGoods::Secret },
                { u"PluginPassword"_s, call.password, TaskGoods::Secret }, { u"InParcelStream"_s, *packed } });
    } catch (const ParcelError &fault) {
        return { PluginResult::NotPacked, described(fault) };
    }
    const CommitResult result = CommitTask(connection, call.targetNodeId, parcel, call.timeout, call.allowRedirect);
    if (!result)
        return { PluginResult::NotSent, result.error };
    if (!parcel.LoadFromStream(result.reply) || parcel.isEmpty())
        return { PluginResult::NoReply };
    if (!parcel.GetBooleanGoods(u"ProcessResult"))
        return { PluginResult::Refused, secretText(parcel, u"ErrorCode") + u'-' + secretText(parcel, u"ErrorText") };
    if (!parcel.GoodsExists(u"OutParcelStream"))
        return { PluginResult::DoneWithoutOutput };
    const auto plain = DecompressStream(mode, parcel.GetBinaryGoods(u"OutParcelStream"));
    return { plain && output.LoadFromStream(*plain) ? PluginResult::Done : PluginResult::BadOutput };
}
