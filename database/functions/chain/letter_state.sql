-- Where a letter of this shop is, as people say it.
create or replace function letter_state(letter Chain_Letters) returns text
language sql stable as $$
    select case when letter.fault <> '' then '没有收下：' || letter.fault
                when letter.answered is null then '还没有送到' || shop_label(letter.receiver) || '，线路接通后自动送达'
                else '已送到' || shop_label(letter.receiver) end;
$$;
