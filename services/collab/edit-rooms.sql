-- What a project's edits take of the room of whoever it belongs to, in whole steps. Some databases have got these tables
-- with those of the rooms.
create table if not exists edit_rooms (
  project_id text primary key references projects on delete cascade,
  person_id uuid not null references people on delete cascade,
  size bigint not null
);
create or replace function count_edit_rooms() returns trigger language plpgsql as $$
begin
  if tg_op <> 'INSERT' then
    update rooms set used = used - old.size where person_id = old.person_id;
  end if;
  if tg_op <> 'DELETE' then
    insert into rooms values (new.person_id, new.size)
      on conflict (person_id) do update set used = rooms.used + excluded.used;
  end if;
  return null;
end $$;
create or replace trigger counted after insert or update or delete on edit_rooms
  for each row execute function count_edit_rooms();
