#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class FieldGroup;
class Session;

// What was done by whom, for a range of days.
class TFrmSystemOperationLog : public Page
{
public:
    explicit TFrmSystemOperationLog(Session &session);

private:
    void read();

    Dataset m_log;
    FieldGroup &m_fields;
};
