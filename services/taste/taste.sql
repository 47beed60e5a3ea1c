create table taste_items (
  id text primary key,
  kind text not null,
  -- The file of a picture that the program brings along; others have keys.
  seed text,
  media_key text,
  thumb_key text,
  width integer not null,
  height integer not null,
  duration_ms integer,
  phash text,
  measures jsonb not null,
  why text not null,
  status text not null,
  tags jsonb not null,
  source_url text,
  credit text,
  quality real,
  created_at timestamptz(3) not null default now(),
  updated_at timestamptz(3) not null default now()
);

-- What the program has brought along once.
create table taste_seeds (name text primary key);

create table taste_log (
  id bigint generated always as identity primary key,
  person_id uuid not null references people on delete cascade,
  context jsonb not null,
  created_at timestamptz(3) not null default now()
);
create index on taste_log (person_id);
create index on taste_log (created_at);

create table taste_guides (
  version integer primary key,
  topics jsonb not null,
  checks text not null,
  created_at timestamptz(3) not null default now()
);
