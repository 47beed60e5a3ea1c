-- Projects that administrators made templates of. They belong to everybody, whatever becomes of who made them.
create table project_templates (
  slug text primary key,
  title text not null,
  description text not null,
  category text not null,
  tags jsonb not null,
  status text not null check (status in ('published', 'draft')),
  version int not null,
  -- Nobody's project with what people begin with.
  snapshot_id text not null references projects,
  missing_keys jsonb not null,
  cover_key text references objects on delete set null,
  source_project_id text not null,
  publisher_id uuid references people on delete set null,
  -- Of the request that made this version: one that comes again makes no other.
  request_id text,
  updated_at timestamptz(3) not null default now()
);
create index on project_templates (publisher_id);
create index on project_templates (snapshot_id);
create index on project_templates (cover_key);
