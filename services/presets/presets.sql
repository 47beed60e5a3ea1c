-- Settings of the application's own templates that administrators add to them, without a release.
create table template_presets (
  slug text primary key,
  -- As everybody has it; null while it isn't published.
  live jsonb
);
create table template_preset_drafts (
  slug text not null references template_presets on delete cascade,
  -- When it was saved, in milliseconds since 1970.
  version bigint not null,
  entry jsonb not null,
  primary key (slug, version)
);
-- One row. Both numbers only rise: with every change, and with those that everybody sees.
create table template_catalogue (
  version int not null,
  live_version int not null
);
insert into template_catalogue values (0, 0);
