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
