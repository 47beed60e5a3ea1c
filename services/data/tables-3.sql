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
