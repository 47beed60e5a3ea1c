-- The link to look at a project, one at a time. Its token isn't stored: it is made from the project and the turn.
create table project_shares (
  project_id text primary key references projects on delete cascade,
  -- Goes up with each new link, so that earlier ones stay off.
  turn int not null default 1,
  -- Null while nobody shares the project.
  token_hash text unique,
  -- Who shares it.
  person_id uuid references people on delete set null,
  -- How often the present link was opened.
  opened int not null default 0
);
create index on project_shares (person_id);
