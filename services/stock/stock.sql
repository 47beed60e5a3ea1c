create table images (
  id integer primary key,
  name text not null,
  title text not null,
  category text[] not null,
  aspect_ratio text not null,
  width integer not null,
  height integer not null,
  tags text[] not null,
  color_tags text[] not null,
  dominant_colors jsonb not null,
  words tsvector not null,
  status text not null default 'live',
  created_at timestamptz(3) not null default now()
);
create index on images using gin (words);

create table folders (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  name text not null,
  order_position integer not null
);
create index on folders (user_id);

create table bookmarks (
  user_id uuid not null references people on delete cascade,
  image_id integer not null references images,
  folder_id uuid references folders on delete cascade,
  auto_added boolean not null default false,
  created_at timestamptz(3) not null default now()
);
create unique index on bookmarks (user_id, image_id, folder_id) where folder_id is not null;
create unique index on bookmarks (user_id, image_id) where folder_id is null;
