-- Copies of the program whose people work together in projects. One that hasn't been seen for a while has ended.
create table room_copies (
  id text primary key,
  seen_at timestamptz(3) not null
);

-- In which copy everything happens that is done together in a project.
create table room_homes (
  project_id text primary key,
  copy_id text not null references room_copies on delete cascade
);
create index on room_homes (copy_id);

-- What people did in a project's room, in the order that all go by.
create table room_edits (
  project_id text not null references projects on delete cascade,
  seq bigint not null,
  edit_id text not null,
  person_id uuid not null,
  at timestamptz(3) not null default now(),
  ops text not null,
  -- Of two copies of the program that both hold the room one fails here, and closes it.
  primary key (project_id, seq),
  unique (project_id, edit_id)
);
create index on room_edits using brin (at);

-- The newest edit of each page among those that are gone from there: none of them is taken again.
create table room_pages (
  project_id text not null references projects on delete cascade,
  page text not null,
  count bigint not null,
  primary key (project_id, page)
);

-- All edits up to there are in the version; null where nobody knows.
alter table project_versions add column room_seq bigint;

-- Whoever loses a seat, a project or a sign-in loses the open room, too: each copy of the program is told at once.
create function tell_of_rights() returns trigger language plpgsql as $$
begin
  notify velk_rights;
  return null;
end $$;

create trigger rights_ended after delete on sign_ins for each statement execute function tell_of_rights();
create trigger rights_ended after delete or update of seat on team_members
  for each statement execute function tell_of_rights();
create trigger rights_ended after update of owner_id on teams for each statement execute function tell_of_rights();
create trigger rights_ended after delete or update of person_id, team_id, deleted_at on projects
  for each statement execute function tell_of_rights();
