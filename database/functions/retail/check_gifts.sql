-- Refuses a refund after which the customer would keep a gift that the rest of his goods doesn't earn.
create or replace function check_gifts(lshh text, xiaoph text) returns void
language plpgsql as $$
declare
    gift record;
begin
    for gift in select * from unearned_gifts(xiaoph, (select jsonb_object_agg(l.sale_plh, -l.shl) from tmp_pos_mxls l
                                                      where l.lshh = check_gifts.lshh)) loop
        perform refuse(6, format('%s是赠品或换购商品，留下的商品不够条件，请把它也退回 %s 个',
                                 goods_label(gift.spid), trim_scale(gift.shl)));
    end loop;
end $$;
