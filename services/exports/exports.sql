-- What people have exported, as their pages describe it.
create table export_records (
  id bigint generated always as identity primary key,
  person_id uuid not null references people on delete cascade,
  record jsonb not null,
  -- A small film to play: none for what has none, "missing" when its file was gone before one was made.
  copy text not null check (copy in ('none', 'coming', 'there', 'missing')),
  copy_key text references objects on delete set null,
  created_at timestamptz(3) not null default now()
);
create index on export_records (person_id, id desc);
create index on export_records (copy_key);

-- Who wants no small copies of their films here.
create table export_copies_off (person_id uuid primary key references people on delete cascade);
