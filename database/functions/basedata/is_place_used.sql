-- Whether a location holds goods, has ever held some, or stands in a document.
create or replace function is_place_used(place text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from hwsp p where p.hw = place) or is_in_documents(place, 'hw');
end $$;
