#include "exchange/nodes/RemoteFiles.h"

using namespace Qt::StringLiterals;

bool TRemoteFiles::GetFileInfo(const QString &fileName, TFileAttribute &attribute)
{
    if (!UserConn) {
        m_lastError = u"UserConn property is empty."_s;
        return false;
    }
    const TParcel input{ { u"ModuleType"_s, u"Public"_s }, { u"ModuleName"_s, u"RemoteFiles"_s },
        { u"FunctionId"_s, 14 }, { u"FileName"_s, fileName } };
    TParcel output;
    const PluginResult result = callPlugin({ .connection = UserConn,
                                               .targetNodeId = TargetNodeId,
                                               .pluginId = u"remotefiles"_s,
                                               .password = DllPassword,
                                               .timeout = TaskTimeout },
        input, output);
    const bool refused = output.GoodsExists(u"RemoteResult") && !output.GetBooleanGoods(u"RemoteResult");
    if (result.outcome > PluginResult::DoneWithoutOutput || refused) {
        m_lastError = output.GoodsExists(u"Error") ? output.GetStringGoods(u"Error") : u"Call remote plugin failed."_s;
        return false;
    }
    m_lastError.clear();
    attribute = { .FileVersion = output.GetStringGoods(u"FileVersion"),
        .FileAttribute = output.GetIntegerGoods(u"FileAttribute"),
        .FileSize = output.GetInt64Goods(u"FileSize"),
        .FileCreateTime = output.GetDateTimeGoods(u"FileCreateTime"),
        .FileModifyTime = output.GetDateTimeGoods(u"FileModifyTime") };
    return true;
}
