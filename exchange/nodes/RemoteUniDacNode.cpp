#include "exchange/nodes/RemoteUniDac.h"

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/HexCipher.h"

using namespace Qt::StringLiterals;

static QString ansiText(const TParcel &output, QStringView name)
{
    return fromCodePage(output.GetAnsiStringGoods(name));
}

bool TRemoteUniDac::administer(int task, const Inputs &inputs)
{
    return run({ task, Binary, OfNode }, inputs, [this](const TParcel &) {
        m_lastError.clear();
        return true;
    });
}

bool TRemoteUniDac::FetchDatabaseList(ParcelTable &databases)
{
    return run({ 1, Binary, OfNode | Reading }, {},
        [&](const TParcel &output) { return output.GetCDSGoods(u"DatabaseList", databases); });
}

bool TRemoteUniDac::GetDatabaseProperty(const QString &databaseId, DatabaseProperty &property)
{
    return run({ 2, Binary, OfNode }, { { u"DatabaseId"_s, databaseId } }, [&](const TParcel &output) {
        property = { .ProviderName = output.GetStringGoods(u"ProviderName"),
            .ConnectString = output.GetStringGoods(u"ConnectString"),
            .PoolSize = output.GetIntegerGoods(u"PoolSize"),
            .PoolUsed = output.GetIntegerGoods(u"PoolUsed"),
            .PoolAllocated = output.GetIntegerGoods(u"PoolAllocated"),
            .ObjCreated = output.GetIntegerGoods(u"ObjCreated"),
            .ObjActive = output.GetIntegerGoods(u"ObjActive") };
        try {
            property.OptionList
                = fromCodePage(Decrypt(output.GetAnsiStringGoods(u"OptionList"), toCodePage(OptionListKey)));
            return true;
        } catch (const ParcelError &fault) {
            return fail(described(fault));
        }
    });
}

bool TRemoteUniDac::RegisterDatabase(
    const QString &databaseId, const QString &providerName, const QString &optionList, const QString &connectString)
{
    return administer(3,
        { { u"DatabaseId"_s, databaseId }, { u"ProviderName"_s, providerName }, { u"ConnectString"_s, connectString },
            { u"OptionListString"_s, optionList, TaskGoods::Ansi } });
}

bool TRemoteUniDac::UnregisterDatabase(const QString &databaseId)
{
    return administer(4, { { u"DatabaseId"_s, databaseId } });
}

bool TRemoteUniDac::TestDatabase(const QString &providerName, const QString &connectString, const QString &optionList)
{
    return administer(5,
        { { u"ProviderName"_s, providerName }, { u"ConnectString"_s, connectString },
            { u"OptionListString"_s, optionList, TaskGoods::Ansi } });
}

bool TRemoteUniDac::TestDatabase(const QString &providerName, const QString &server, int port, const QString &userId,
    const QString &password, const QString &database, const QString &optionList, QString &connectString)
{
    connectString.clear();
    return run({ 5, Binary, OfNode },
        { { u"ProviderName"_s, providerName }, { u"Server"_s, server }, { u"Port"_s, port }, { u"UserId"_s, userId },
            { u"Password"_s, password }, { u"Database"_s, database },
            { u"OptionListString"_s, optionList, TaskGoods::Ansi } },
        [&](const TParcel &output) {
            connectString = output.GetStringGoods(u"ConnectString");
            m_lastError.clear();
            return true;
        });
}

bool TRemoteUniDac::TestDatabase(const QString &databaseId)
{
    return administer(5, { { u"DatabaseId"_s, databaseId } });
}

bool TRemoteUniDac::CutAllConnections(const QString &databaseId)
{
    return administer(6, { { u"DatabaseId"_s, databaseId } });
}

bool TRemoteUniDac::FetchUnidacOptionList(QString &options)
{
    return run({ 90, Binary, OfNode }, {}, [&](const TParcel &output) {
        options = ansiText(output, u"OptionListJson");
        return true;
    });
}

bool TRemoteUniDac::FetchUnidacDBOptionList(const QString &databaseType, QString &options)
{
    return run({ 91, Binary, OfNode, { { u"DatabaseType"_s, databaseType } } }, {}, [&](const TParcel &output) {
        options = ansiText(output, u"OptionListJson");
        return true;
    });
}

bool TRemoteUniDac::GetEngineStatus(int &allParcels, int &unusedParcels)
{
    TParcel output;
    if (!isReady(true))
        return fail(u"System not ready to execute task."_s);
    if (!call(BalanceBinary, TParcel{ { u"TaskId"_s, 99 } }, output))
        return false;
    allParcels = output.GetIntegerGoods(u"AllParcelCount");
    unusedParcels = output.GetIntegerGoods(u"UnuseParcelCount");
    return true;
}
