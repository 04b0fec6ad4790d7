-- What a large bill can bring. The till asks for each priority once and gives the best.
insert into Retail_Promotion_MeetMoneyConfig (RowID, youxj, PromotionItemName, PromotionItemCode, Remark) values
    (1, 1, '满额立减', 'MELJ', '满一定金额立减现金'),
    (2, 2, '满额打折', 'MEDZ', '满一定金额整单打折');

select points_levels();
