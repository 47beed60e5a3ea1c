create table projects (
  id text primary key,
  person_id uuid not null references people on delete cascade,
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
  deleted_at timestamptz(3)
);
create index on projects (person_id);

create table project_versions (
  project_id text not null references projects on delete cascade,
  version int not null,
  file text not null references stored_files,
  bytes bigint not null,
  sha256 text not null,
  created_at timestamptz(3) not null default now(),
  primary key (project_id, version)
);
