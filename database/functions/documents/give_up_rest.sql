-- What is still open of a document will never come: nobody is offered it any more, and where it was taken from it is open
-- again. What others have taken stays as it is.
create or replace function give_up_rest(djbh text) returns void
language plpgsql as $$
begin
    execute format('update %I l set zuofshl = l.zuofshl + o.quantity, is_zx = ''是''
                    from open_lines($1) o where l.djbh = $1 and l.RowGuid = o.line and o.quantity > 0',
                        lower((rule_of(djbh)).linetb))
    using give_up_rest.djbh;
    perform mark_source(give_up_rest.djbh);
    perform mark_sources(give_up_rest.djbh);
end $$;
