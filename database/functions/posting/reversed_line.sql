-- Finds the posted line that a reversing line takes back (chonghRowGuid), and refuses one that was reversed, used or altered.
-- The answer says what the posted line says, with its amounts turned, whatever became of it in the open document;
-- reversed_sn is the posted line's dj_sn.
create or replace function reversed_line(djbh text, line jsonb) returns jsonb
language plpgsql as $$
declare
    posted ywmxk;
    place constant text := format('单据 %s 第 %s 行（%s）', djbh, line ->> 'dj_sort', goods_label(line ->> 'spid'));
begin
    select * into posted from ywmxk l
    where l.djbh = reversed_line.djbh and l.spid = line ->> 'spid' and l.RowGuid = line ->> 'chonghrowguid'
      and coalesce(l.is_chonghong, '否') <> '是';
    if not found then
        perform refuse(3, place || '已经冲红，请重新选择冲红明细');
    end if;
    if posted.yiwchsl <> 0 or exists (select from ywmxk l where (l.xgdjbh, l.xgRowGuid) = (posted.djbh, posted.RowGuid) and l.is_chonghong <> '是') then
        perform refuse(3, place || '已被后续单据提取，请先冲红或删除后续单据');
    end if;
    if (line_number(line, 'shl'), line_number(line, 'je'), line_number(line, 'hsje')) <> (-posted.shl, -posted.je, -posted.hsje) then
        perform refuse(1, place || '的数量或金额与原单据不符，请重新选择冲红明细');
    end if;
    return line || negated(to_jsonb(posted) - array['djbh', 'dj_sn', 'rowguid', 'is_chonghong', 'chonghdjbh', 'chonghrowguid', 'yiwchsl',
                                                    'is_zx', 'yikfapsl'])
                || jsonb_build_object('reversed_sn', posted.dj_sn, 'ml', -posted.ml, 'chbje', -posted.chbje);
end $$;
