-- What somebody was shown in the feed, page by page: asked for again, a page is as it was.
create table orvel_feed_pages (
  snapshot_id uuid not null,
  -- How many entries stand before it.
  start integer not null,
  viewer_id uuid not null references people on delete cascade,
  -- One look through the feed, in which nothing comes twice. Null for a page that was made anew before it was seen.
  walk_id uuid,
  entries jsonb not null,
  has_more boolean not null,
  made_at timestamptz(3) not null default now(),
  primary key (snapshot_id, start)
);
create index on orvel_feed_pages (walk_id);
create index on orvel_feed_pages (viewer_id);

-- What somebody wants to see more or less of.
create table orvel_feed_preferences (
  person_id uuid not null references people on delete cascade,
  media_id uuid not null references orvel_media on delete cascade,
  preference text not null,
  since timestamptz(3) not null default now(),
  primary key (person_id, media_id)
);
create index on orvel_feed_preferences (media_id);

-- What somebody has looked at in the feed.
create table orvel_feed_events (
  person_id uuid not null references people on delete cascade,
  id uuid not null,
  type text not null,
  target_id uuid not null,
  visible_ms integer not null,
  received_at timestamptz(3) not null default now(),
  primary key (person_id, id)
);
create index on orvel_feed_events (person_id, received_at);
