-- Every file in the store, written down before its first byte, so that none is ever lost sight of.
create table stored_files (
  name text primary key,
  person_id uuid references people on delete set null,
  size bigint not null,
  -- Something names it. Others are removed after a day.
  is_kept boolean not null default false,
  changed_at timestamptz(3) not null default now()
);
create index on stored_files (person_id) include (size);
create index on stored_files (changed_at) where not is_kept;

create table objects (
  key text primary key,
  person_id uuid not null references people on delete cascade,
  type text not null,
  size bigint not null,
  created_at timestamptz(3) not null default now()
);
create index on objects (person_id);

-- An object's bytes lie in one file or in several that follow each other.
create table object_parts (
  key text not null references objects on delete cascade,
  start bigint not null,
  size bigint not null,
  file text not null references stored_files,
  primary key (key, start)
);

create table uploads (
  -- Of the token that its sender has.
  hash text primary key,
  person_id uuid not null references people on delete cascade,
  key text not null,
  type text not null,
  -- The promised size, or the largest one where none was promised.
  size bigint not null,
  way text not null check (way in ('whole', 'parts', 'open')),
  is_done boolean not null default false,
  expires_at timestamptz(3) not null default now() + interval '1 day'
);

create table upload_parts (
  hash text not null references uploads on delete cascade,
  start bigint not null,
  size bigint not null,
  file text not null references stored_files,
  primary key (hash, start)
);
