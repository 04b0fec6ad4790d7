-- What every sale needs one of: the last one stays. Of two who take it from each other at once, one stays. Arguments of
-- the trigger: rows, which of them count, and what is said.
create or replace function keep_one() returns trigger
language plpgsql as $$
declare
    left_over integer;
begin
    execute format('select from %I where %s limit 1 for share', tg_argv[0], tg_argv[1]);
    get diagnostics left_over = row_count;
    if left_over = 0 then
        perform refuse(1, tg_argv[2]);
    end if;
    return null;
end $$;

create or replace trigger keep_one_team after update of beactive on Info_banzu
for each row when (old.beactive = '是' and new.beactive <> '是')
execute function keep_one('info_banzu', 'beactive = ''是''', '收款台每一单都要有班组，至少要保留一个班组!');
create or replace trigger keep_one_seller after update of beactive, isno_xshy on S_Info_ZhiYuan
for each row when (old.beactive = '是' and old.isno_xshy = '是' and (new.beactive, new.isno_xshy) <> ('是', '是'))
execute function keep_one('s_info_zhiyuan', 'beactive = ''是'' and isno_xshy = ''是''',
                          '收款台每一单都要有销售员，至少要保留一位销售员!');
-- Hiding is for a while.
create or replace trigger keep_one_place after update of beactive, hwlx on huoweizl
for each row when (old.beactive = '是' and new.beactive <> '隐')
execute function keep_one('places', 'here and aside is null and hwlx <> ''拆零区''',
                          '到货和销售都要有货位，至少要保留一个普通货位!');
