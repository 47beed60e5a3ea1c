create table library_folders (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  parent_id uuid references library_folders on delete cascade,
  name text not null,
  sort double precision not null,
  created_at timestamptz(3) not null default now()
);
create index on library_folders (parent_id);
-- No two of the same name lie beside each other.
create unique index on library_folders
  (person_id, coalesce(parent_id, '00000000-0000-0000-0000-000000000000'), lower(name));

create table library_rows (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  path text not null unique references objects on delete cascade,
  name text not null,
  mime text not null,
  thumb_key text references objects on delete set null,
  meta jsonb not null default '{}',
  created_at timestamptz(3) not null default now(),
  -- In "Recently deleted": still readable, and removed for good after a month.
  deleted_at timestamptz(3),
  folder_id uuid references library_folders on delete set null,
  -- Pages that have the list ask only for what is newer.
  changed_at timestamptz(3) not null default now(),
  -- The person has deleted it, and so it stays in the bin although something uses it.
  is_unwanted boolean not null default false
);
create index on library_rows (person_id);
create index on library_rows (folder_id);
create index on library_rows (person_id, created_at desc, id desc) where deleted_at is null;
create index on library_rows (person_id, changed_at);
