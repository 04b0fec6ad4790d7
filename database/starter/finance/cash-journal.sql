-- Accounts and pick lists of the cash journal: 1 why money moves, 2 what for, 3 on what paper.
insert into lsz_account (AccountIndex, AccountName, AccountType, AccountPower)
values (1, '现金', 2, '出纳'), (2, '银行存款', 2, '出纳');
insert into lsz_baseinfo (BaseInfoIndex, BaseInfoType, BaseInfoValue) values
    (1, 1, '营业收入'), (2, 1, '其他收入'), (3, 1, '房租水电'), (4, 1, '工资福利'), (5, 1, '办公费用'), (6, 1, '运杂费'), (7, 1, '其他支出'),
    (8, 2, '货款'), (9, 2, '费用'), (10, 2, '备用金'), (11, 2, '往来款'),
    (12, 3, '收据'), (13, 3, '发票'), (14, 3, '银行回单');
