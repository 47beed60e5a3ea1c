-- Every file in the store, written down before its first byte, so that none is ever lost sight of.
create table stored_files (
  name text primary key,
  person_id uuid references people on delete set null,
  size bigint not null,
  -- Something names it. Others are removed after a day.
  is_kept boolean not null default false,
  changed_at timestamptz(3) not null default now(),
  -- What the file takes of its person's room: its size, and at least a block.
  room bigint not null default 0,
  -- Of the file's bytes, by which the same ones are known again. Null for what is never compared.
  digest text
);
create index on stored_files (person_id) include (size);
create index on stored_files (changed_at) where not is_kept;

-- The room that each person's files take. Whoever changes a file's room changes the sum, too.
create table rooms (
  person_id uuid primary key references people on delete cascade,
  used bigint not null
);

-- A file that the first copy of the program has stored. Whoever doesn't find it has another store than the others.
create table store_mark (
  is_only boolean primary key default true check (is_only),
  file text not null references stored_files
);

create table objects (
  key text primary key,
  -- Media that a project needs stay when whoever uploaded them goes.
  person_id uuid references people on delete set null,
  type text not null,
  size bigint not null,
  created_at timestamptz(3) not null default now(),
  -- Nobody gets its notes. Those of templates belong to everybody.
  is_bare boolean not null default false
);
create index on objects (person_id);
create index on objects (created_at) where key like 'uploads/%';

-- An object's bytes lie in one file or in several that follow each other.
create table object_parts (
  key text not null references objects on delete cascade,
  start bigint not null,
  size bigint not null,
  file text not null references stored_files,
  primary key (key, start)
);
-- What refers to a file is looked for whenever one is removed.
create index on object_parts (file);

-- Where a file holds more than is seen and heard of it, as JSON; null where nobody can tell. Noted once somebody gets the
-- file who must not learn of it.
create table object_notes (
  key text primary key references objects on delete cascade,
  places text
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
create index on upload_parts (file);
