create or replace function drop_draft(GuidLock text) returns void
language plpgsql as $$
begin
    delete from SmartStockoutRegisterDetail_CaoGao d where d.GuidLock = drop_draft.GuidLock;
    delete from SmartStockoutRegisterMaster_CaoGao m where m.GuidLock = drop_draft.GuidLock;
end $$;
