create index on project_versions (file);
create index on projects (thumb_file) where thumb_file is not null;

alter table projects
  -- Up to this version it is written down below which media they name.
  add column media_version int not null default 0,
  add column thinned_at timestamptz(3);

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
