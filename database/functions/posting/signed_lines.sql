-- The lines of an open document as they will be stored: returns are typed positive and count negative, what failed its
-- inspection is rejected or set aside. They say what is printed on the boxes by now, unless somebody has just read that off
-- goods that come in.
create or replace function signed_lines(gzid text, rule S_BillPosting) returns tmp_dj_line[]
language sql stable as $$
    select array(select case when rule.sign = -1 and rule.shlfld = 'shl' then negated(l)
                             when rule.failed = 'rejected' then judged(l)
                             when rule.failed = 'aside' then set_aside(l, document_head(gzid) ->> 'hw') else l end
                 from unnest(join_sources(rule, document_head(gzid), document_lines(gzid, rule))) d
                 cross join lateral of_batch(d, case when not rule.comesin then d.GuidPiCi end) l);
$$;
