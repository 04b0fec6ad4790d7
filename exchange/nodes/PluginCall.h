#pragma once

#include "exchange/nodes/TaskCommit.h"

// A call of a plug-in that runs on a node: a parcel goes in, a parcel comes out.
struct PluginCall
{
    TUserConnection *connection;
    QString targetNodeId;
    QString pluginId;
    QString password;
    int timeout;
    bool allowRedirect = false;
};

struct PluginResult
{
    enum Outcome {
        Done,
        DoneWithoutOutput,
        NotReady, // nowhere to go
        NotPacked, // the detail says why, here and in the next one
        NotSent,
        NoReply,
        Refused, // the detail is what the node says
        BadOutput,
    };

    Outcome outcome;
    QString detail = {};
};

PluginResult callPlugin(const PluginCall &call, const TParcel &input, TParcel &output);
