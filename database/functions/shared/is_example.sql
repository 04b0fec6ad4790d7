-- Whether this shop was installed to be tried. Its first article, which nobody can delete, has a number that no authority
-- has given.
create or replace function is_example() returns boolean language sql stable as $$
    select exists (select from spkfk where (spid, pizhwh) = ('SPH00000001', '国药准字H98020001'));
$$;
