#pragma once

#include "client/query/QueryKind.h"

class Dataset;

// --- drugs ---
QueryKind notReported(Session &session); // 未上传单据
QueryKind reportStates(Session &session); // 单据上传状态查询
QueryKind deliveries(Session &session); // 查询本企业上游企业出库单据信息
QWidget *movementsIn(Session &session); // 其他入库
QWidget *movementsOut(Session &session); // 其他出库

// --- medical devices ---
QWidget *deviceSettings(Session &session); // UDI编码规则设置
QWidget *externalInterface(Session &session); // 对外接口
QWidget *deviceCenter(Session &session); // UDI码追溯中心
