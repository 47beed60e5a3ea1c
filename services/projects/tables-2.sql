-- The version that each device's copy of a project builds on: merging needs it.
create table device_copies (
  project_id text not null references projects on delete cascade,
  device text not null,
  version int not null,
  told_at timestamptz(3) not null default now(),
  primary key (project_id, device)
);

-- Somebody went back to it, so it stays.
alter table project_versions add column is_kept boolean not null default false;
