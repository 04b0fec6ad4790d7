-- Which document has taken what isn't a document itself: a line of a supplier's delivery on the drug-trace platform, or of
-- what has to be ordered. One that is being changed doesn't count, nor what was taken back.
create or replace function origin_taken_by(origin text, except_by text default '') returns text
language plpgsql stable as $$
begin
    return (select min(l.djbh) from (
        select l.djbh from gsp_jxdjmx l where l.origin = origin_taken_by.origin and l.origin <> ''
        union all
        select l.djbh from jxdjmx l where l.origin = origin_taken_by.origin and l.origin <> ''
        union all
        select l.djbh from ywmxk l where l.origin = origin_taken_by.origin and l.origin <> ''
          and l.is_chonghong <> '是'
        union all
        select q.djbh from SmartQuoteGoodsSumList q where q.OrderGoodsState <> '1未订货'
          and q.RowID = cast(substring(origin_taken_by.origin from '^quoted (\d+)$') as bigint)) l
    where l.djbh <> coalesce(except_by, ''));
end $$;
