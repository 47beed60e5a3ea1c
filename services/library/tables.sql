create table library_rows (
  id uuid primary key,
  person_id uuid not null references people on delete cascade,
  path text not null unique references objects on delete cascade,
  name text not null,
  mime text not null,
  thumb_key text references objects on delete set null,
  meta jsonb not null default '{}',
  created_at timestamptz(3) not null default now()
);
create index on library_rows (person_id);
