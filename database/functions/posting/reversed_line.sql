-- Finds the posted line that a reversing line takes back (chonghRowGuid), and refuses one that was reversed, used or
-- altered. The answer says what the posted line says, with its amounts turned, whatever became of it in the open
-- document; and what its goods have cost at the prices agreed since.
create or replace function reversed_line(djbh text, line tmp_dj_line) returns tmp_dj_line
language plpgsql as $$
declare
    posted ywmxk;
    place text;
    taken text;
    later numeric;
begin
    perform set_config('shop.line', line.RowGuid, true);
    select * into posted from ywmxk l
    where l.djbh = reversed_line.djbh and l.spid = line.spid and l.RowGuid = line.chonghRowGuid;
    place := format('单据 %s 里的%s', djbh, goods_label(line.spid));
    if posted.djbh is null or posted.is_chonghong = '是' then
        perform refuse(3, place || '已经冲红，请重新选择冲红明细');
    end if;
    taken := later_document(djbh, posted.RowGuid);
    if taken is not null or posted.yiwchsl <> 0 then
        perform refuse(3, place || format('已被后续单据 %s 提取，请先冲红或删除它', taken));
    end if;
    perform refuse_unasked(posted);
    if (coalesce(line.shl, 0), coalesce(line.je, 0), coalesce(line.hsje, 0)) <> (-posted.shl, -posted.je,
            -posted.hsje) then
        perform refuse(1, place || '的数量或金额与原单据不符，请重新选择冲红明细');
    end if;
    perform set_config('shop.line', '', true);
    line := negated(jsonb_populate_record(line, to_jsonb(posted) - array['dj_sn', 'rowguid', 'chonghrowguid']));
    later := (select round(coalesce(sum(later_cost(k.plh)), 0), 2) from splsk k
              where (k.djbh, k.dj_sn, k.spid) = (posted.djbh, posted.dj_sn, posted.spid));
    line.ml := later - posted.ml;
    line.chbje := -posted.chbje - later;
    return line;
end $$;
