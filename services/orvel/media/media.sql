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
  created_at timestamptz(3) not null default now(),
  -- Of the bytes that its owner has sent: the same file is there only once.
  hash text,
  -- Whether only those see it who see a board with it.
  is_private boolean not null default false,
  is_animated boolean not null default false,
  -- Whether a picture of the film lies beside it.
  has_poster boolean not null default false,
  -- How a film's colours change: [{hex, t, weight}], t from 0 to 1.
  color_script jsonb not null default '[]'
);
create index on orvel_media (owner_id);
create unique index on orvel_media (hash, owner_id);

-- What the program has brought along once.
create table orvel_seeds (name text primary key);

create table orvel_likes (
  media_id uuid not null references orvel_media on delete cascade,
  person_id uuid not null references people on delete cascade,
  liked_at timestamptz(3) not null default clock_timestamp(),
  primary key (media_id, person_id)
);
create index on orvel_likes (person_id);

-- For whoever runs the service.
create table orvel_reports (
  media_id uuid not null references orvel_media on delete cascade,
  person_id uuid not null references people on delete cascade,
  reason text not null,
  details text not null,
  reported_at timestamptz(3) not null default clock_timestamp(),
  primary key (media_id, person_id, reason)
);
create index on orvel_reports (person_id);
