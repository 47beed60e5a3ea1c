create table orvel_media (
  id uuid primary key,
  owner_id uuid not null references people on delete cascade,
  -- The file of a picture that the program brings along.
  seed text,
  kind text not null,
  title text not null,
  description text,
  source_url text,
  width integer not null,
  height integer not null,
  -- "#rrggbb", the one that covers most first.
  colors text[] not null,
  color_words text[] not null,
  blurhash text not null,
  tags text[] not null,
  view_count integer not null default 0,
  created_at timestamptz(3) not null default now()
);
create index on orvel_media (owner_id);

-- What the program has brought along once.
create table orvel_seeds (name text primary key);
