-- What the sender of a delivery has asked back and still wants: an empty list gives up all that came before it.
create or replace function recalls(djbh text) returns setof Chain_Letters
language sql stable as $$
    select l.* from Chain_Letters l
    where l.djbh = recalls.djbh and l.kind = 'recall' and l.content <> '[]'
      and not exists (select from Chain_Letters n
                      where n.djbh = l.djbh and n.kind = 'recall' and n.content = '[]' and n.serial > l.serial);
$$;
