-- How far what people did together in a room has come into the account: its versions have all edits up to `has_all`.
-- Some databases have got this table with those of the projects.
create table if not exists project_rooms (
  project_id text not null references projects on delete cascade,
  room bigint not null,
  has_all bigint not null,
  -- This version has nothing else than the room had at `last`.
  version int,
  last bigint,
  -- The newest edits of the room's pages that came into the account: whoever left at once learns whether theirs did.
  edits text,
  primary key (project_id, room)
);
