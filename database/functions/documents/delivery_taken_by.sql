-- Which stored document has taken this line of a supplier's delivery from the drug-trace platform, but for one that is
-- being changed. What was taken back can be taken anew.
create or replace function delivery_taken_by(msfx_Line text, except_by text default '') returns text
language plpgsql stable as $$
begin
    return (select min(l.djbh) from (
        select l.djbh from gsp_jxdjmx l where l.msfx_Line = delivery_taken_by.msfx_Line and l.xgdjbh = '' and l.msfx_Line <> ''
        union all
        select l.djbh from jxdjmx l where l.msfx_Line = delivery_taken_by.msfx_Line and l.xgdjbh = '' and l.msfx_Line <> ''
        union all
        select l.djbh from ywmxk l where l.msfx_Line = delivery_taken_by.msfx_Line and l.xgdjbh = '' and l.msfx_Line <> ''
          and l.is_chonghong <> '是') l
    where l.djbh <> coalesce(except_by, ''));
end $$;
