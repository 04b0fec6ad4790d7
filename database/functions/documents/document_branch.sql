-- Which store sends, or receives, a document that goes from one to another.
create or replace function document_branch(rule S_BillPosting, fdbs text) returns jsonb
language sql stable as $$
    select coalesce((select jsonb_build_object(side.name || '_fdbs', f.fdbs, side.name || '_fdmch', f.fdmch)
                     from Chain_Info_FenDian f, (values ('from', rule.takes <> ''),
                                                        ('to', rule.movement = 'arrive')) side(name, is_own)
                     where f.fdbs = document_branch.fdbs and rule.partner = 'store' and side.is_own), '{}');
$$;
