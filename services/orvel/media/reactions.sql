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
