-- What a large bill can bring. The till asks for each priority once and gives the best.
insert into Retail_Promotion_MeetMoneyConfig (RowID, youxj, PromotionItemName, PromotionItemCode, Remark) values
    (1, 1, '满额立减', 'MELJ', '满一定金额立减现金'),
    (2, 2, '满额打折', 'MEDZ', '满一定金额整单打折');

insert into CuXiao_jfbs_Rule (youxj, FangAnCode, FangAnName, QueryCondition, Rmark) values
    (1, 'jfbs1', '积分日缺省积分倍数', '全部', '积分日缺省积分倍数'),
    (2, 'jfbs2', '中药积分倍数', '中药', '中药积分倍数'),
    (3, 'jfbs3', '商品毛利率低于设定值积分倍数', '18', '商品毛利率低于设定值积分倍数'),
    (4, 'jfbs4', '商品特殊积分倍数设置', '自定义', '商品特殊积分倍数设置'),
    (5, 'jfbs5', '特价商品积分倍数', '特价商品', '特价商品积分倍数');
