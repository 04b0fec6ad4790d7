-- The inspection reports of a batch are found under its corrected number, too; older documents name the other one.
create or replace function keep_papers() returns trigger
language plpgsql as $$
declare
    filed constant text := new.spid || '&' || old.pihao;
    corrected constant text := new.spid || '&' || new.pihao;
begin
    insert into S_InfoFileLibrary (RowGuid, ObjectID, ObjectName, CertificateName, InfoFileName, LastModifyDateTime)
    select cast(gen_random_uuid() as text), corrected, f.ObjectName, f.CertificateName, f.InfoFileName,
           f.LastModifyDateTime
    from S_InfoFileLibrary f
    where f.ObjectID = filed and not exists (select from S_InfoFileLibrary k
                                             where (k.ObjectID, k.InfoFileName) = (corrected, f.InfoFileName));
    return null;
end $$;

create or replace trigger keep_papers after update of pihao on Store_pihao_pici
for each row when (new.pihao <> old.pihao) execute function keep_papers();
