create table account_handles (
  user_id uuid primary key references people on delete cascade,
  handle text not null unique
);
