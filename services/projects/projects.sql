create table projects (
  id text primary key,
  -- A project belongs to one person or to a team. A team's stay when whoever made them goes. One of nobody is what a
  -- template was made of: its newest version is what people begin with.
  person_id uuid references people on delete cascade,
  name text not null,
  created_at timestamptz(3) not null default now(),
  -- Of the newest version: pages compare it with their own last edit.
  updated_at timestamptz(3) not null default now(),
  -- 0: never saved.
  version int not null default 0,
  doc_bytes bigint,
  doc_sha256 text,
  provisional_since timestamptz(3),
  thumb_at timestamptz(3),
  thumb_file text references stored_files,
  -- Where an imported project comes from.
  provenance jsonb not null default '{}',
  -- Deleted ids stay known, so that other devices give up their copies.
  deleted_at timestamptz(3),
  -- Up to this version it is written down below which media they name.
  media_version int not null default 0,
  thinned_at timestamptz(3),
  -- When somebody last gave the project its name.
  named_at timestamptz(3),
  team_id uuid references teams on delete cascade,
  constraint projects_owner check (num_nonnulls(person_id, team_id) <= 1)
);
create index on projects (person_id);
create index on projects (team_id) where team_id is not null;
create index on projects (thumb_file) where thumb_file is not null;
-- Those of which somebody has yet to note what their newest versions name: always few.
create index on projects (id) where media_version < version;

create table project_versions (
  project_id text not null references projects on delete cascade,
  version int not null,
  file text not null references stored_files,
  bytes bigint not null,
  sha256 text not null,
  created_at timestamptz(3) not null default now(),
  -- Somebody went back to it, so it stays.
  is_kept boolean not null default false,
  -- Who saved it: a version gives a right only to those media that they could read.
  person_id uuid references people on delete set null,
  primary key (project_id, version)
);
create index on project_versions (file);
create index on project_versions (person_id);

-- The version that each device's copy of a project builds on: merging needs it.
create table device_copies (
  project_id text not null references projects on delete cascade,
  device text not null,
  version int not null,
  told_at timestamptz(3) not null default now(),
  primary key (project_id, device)
);

-- Media by the versions that name them, from the first to the last. Version 0 is a copy on some device that is yet to be
-- saved. What a deleted project named stays here until its media have been looked after.
create table project_media (
  project_id text not null references projects on delete cascade,
  key text not null references objects on delete cascade,
  first_version int not null,
  last_version int not null,
  primary key (project_id, key, first_version)
);
create index on project_media (key);
create index on project_media (project_id, last_version);

-- Who may read a project, and who may change it as far as their seat goes. All routes ask here.
create view project_rights as
  select id as project_id, person_id, deleted_at is not null as is_deleted, true as may_edit, false as has_ended
  from projects where person_id is not null
  union all
  select projects.id, team_members.person_id, deleted_at is not null, seat = 'editor' and owner_id is not null,
    owner_id is null
  from projects join teams on teams.id = projects.team_id join team_members on team_members.team_id = teams.id
  where team_members.person_id is not null;

-- Who edits a team's project just now: one person, on any number of devices. Two pages of one sign-in hold a lock each:
-- what one of them gives back the other one keeps.
create table edit_locks (
  project_id text not null references projects on delete cascade,
  sign_in_id uuid not null references sign_ins on delete cascade,
  until timestamptz(3) not null,
  page text not null default '',
  primary key (project_id, sign_in_id, page)
);
create index on edit_locks (sign_in_id);

-- How far what people did together in a room has come into the account: its versions have all edits up to `has_all`.
create table project_rooms (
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
