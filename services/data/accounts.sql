create table account_handles (
  user_id uuid primary key references people on delete cascade,
  handle text not null unique
);

-- What people show of themselves; empty texts where they say nothing.
create table account_public_details (
  user_id uuid primary key references people on delete cascade,
  company text not null,
  role text not null,
  website_url text not null,
  instagram_url text not null,
  x_url text not null,
  threads_url text not null,
  linkedin_url text not null
);

-- What the bell tells a person.
create table account_notifications (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  source text not null,
  kind text not null,
  title text not null,
  body text,
  link text,
  image_url text,
  actor_id uuid references people on delete cascade,
  actor_name text,
  actor_avatar_url text,
  group_key text,
  created_at timestamptz(3) not null default clock_timestamp(),
  read_at timestamptz(3)
);
create index on account_notifications (user_id, created_at desc);
create index on account_notifications (actor_id);
create index on account_notifications (created_at);

-- What people saved in the application's first generation, for those who bring it along.
create table first_generation_folders (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  name text not null
);
create index on first_generation_folders (user_id);

create table first_generation_templates (
  id uuid primary key,
  user_id uuid not null references people on delete cascade,
  name text not null,
  settings jsonb not null,
  created_at timestamptz(3) not null default now()
);
create index on first_generation_templates (user_id, created_at, id);

-- The curve that each kind of template had for those that bring none of their own.
create table first_generation_curves (
  user_id uuid not null references people on delete cascade,
  mode text not null,
  curve jsonb not null,
  primary key (user_id, mode)
);
