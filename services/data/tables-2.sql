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
