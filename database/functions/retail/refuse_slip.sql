-- Says that a priced slip, known by its number or its serial, is gone. Written anew it has another serial.
create or replace function refuse_slip(xiaoph text, lshh text) returns void
language sql as $$
    select refuse(3, coalesce(
        '划价单 ' || coalesce(nullif(xiaoph, ''), (select j.xiaoph from pos_mast_hj j where j.lshh = refuse_slip.lshh))
            || ' 已经结算或删除，请刷新后重新选择',
        '这张划价单已经修改，请重新提取'));
$$;
