-- The batches of a goods that may be taken out for a use (see pick_batches): at one location, or anywhere in the own
-- branch, each with what it has left. A count means exactly its pihao, even an empty one. Sales and deliveries leave
-- out what isn't for sale, except that a delivery may name the place where its goods wait for it.
create or replace function usable_batches(use text, spid text, hw text default '', pihao text default '')
returns setof batches_left
language sql stable as $$
    select b.* from batches_left b
    where b.spid = usable_batches.spid
      and case when coalesce(usable_batches.hw, '') <> '' then b.hw = usable_batches.hw else b.here end
      and (b.pihao = usable_batches.pihao or coalesce(usable_batches.pihao, '') = '' and use <> 'count')
      and (use not in ('till', 'sale') or b.state = '合格'
           or use = 'sale' and coalesce(usable_batches.hw, '') <> '' and b.state = '在发货区');
$$;
