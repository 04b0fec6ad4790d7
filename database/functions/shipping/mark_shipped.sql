-- A delivery is shipped once none of its lines is left.
create or replace function mark_shipped(documents text[]) returns void
language sql as $$
    update cwk c set yifahuo = case when exists (select from unshipped_lines u where u.djbh = c.djbh) then '否'
                                    else '是' end
    where c.djbh = any (documents);
$$;
