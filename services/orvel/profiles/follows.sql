create table orvel_follows (
  follower_id uuid not null references people on delete cascade,
  followed_id uuid not null references people on delete cascade,
  since timestamptz(3) not null default clock_timestamp(),
  primary key (follower_id, followed_id)
);
create index on orvel_follows (followed_id);
