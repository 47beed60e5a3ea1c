-- How far what people did together in a room has come into the account: its versions have all edits up to `has_all`.
create table project_rooms (
  project_id text not null references projects on delete cascade,
  room bigint not null,
  has_all bigint not null,
  -- This version has nothing else than the room had at `last`.
  version int,
  last bigint,
  primary key (project_id, room)
);
