-- Keeps the goods of an open bill under a name, for a customer who comes for them again.
create or replace function save_combination(lshh text, zycf_name text, CardID text default '') returns void
language plpgsql as $$
begin
    if exists (select from zycf_shpzb z where z.zycf_name = save_combination.zycf_name) then
        perform refuse(3, format('商品组合“%s”已经存在，请换一个名称', zycf_name));
    end if;
    perform copy_rows('tmp_pos_mast', 'zycf_shpzb', 'lshh', lshh, jsonb_build_object('zycf_name', zycf_name,
                      'rq', day_in(0), 'ontime', to_char(clock_timestamp(), 'hh24:mi:ss')));
    perform copy_rows('tmp_pos_mxls', 'zycf_shpmx', 'lshh', lshh, jsonb_build_object('zycf_name', zycf_name));
    update zycf_shpzb z set (cardid, CardCode, CardName)
        = (select c.CardID, c.CardCode, c.CardName from Base_Info_Card c where c.CardID = save_combination.CardID)
    where z.zycf_name = save_combination.zycf_name and save_combination.CardID <> '';
end $$;
