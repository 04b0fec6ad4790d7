#pragma once

class QWidget;
class Rows;
class Session;

// Lets the cashier tick what a customer brings back, of the sold lines that were found: SBP_ls_pos_RefundSelect gives
// them. The ticked ones go into the workstation's list, temp_posRefundmxls. False when none did.
bool chooseRefundLines(QWidget *at, Session &session, const Rows &found);
