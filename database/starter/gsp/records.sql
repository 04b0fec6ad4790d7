-- Quality records of a kind of their own: a scheme names its head table and, as its code, its line table.
insert into GSP_Info_FangAn (FangAnCode, FangAnName, FangAn_Table_hz, djbs, FangAn_shuoming, FangAn_jihua, stock) values
    ('GSP_bhgyp_mxls', '不合格药品台账', 'GSP_bhgyp_hz', 'GYB', '登记不合格药品的原因、处理措施和处理日期。', '发现后当日登记。', '不合格品区'),
    ('GSP_jxqcx_mxls', '近效期药品催销记录', 'GSP_jxqcx_hz', 'GYJ', '登记近效期药品的催销措施和结果。', '每月一次。', '近效期');

-- The paper that the menu opens. The shop puts its own text into it.
insert into GSP_DocList (DocCode, DocName, zjm, DocType) values ('ZLZD', '质量管理制度', 'zlglzd', '质量管理制度');
