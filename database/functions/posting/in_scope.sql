-- May a partner deal in a goods? By its business scope, with the exceptions for retailers of the province.
create or replace function in_scope(goods spkfk, partner mchk) returns boolean
language sql immutable as $$
    select (goods.businessscope <> '' and position(lower(goods.businessscope) in lower(partner.businessscope)) > 0
        or goods.jixing <> '' and position(lower(goods.jixing) in lower(partner.businessscope)) > 0
        or partner.OperationMode = '零售'
           and (goods.gsp_yshshx = '胰岛素' or goods.gsp_yshshx in ('含可待因类', '含麻黄碱类') and partner.quyufl <> '外阜'))
       and (goods.gsp_yshshx <> '终止妊娠类' or partner.OperationMode <> '零售'
            or partner.businessscope ~ '母婴保健技术服务执业许可证|医疗机构执业许可证');
$$;
