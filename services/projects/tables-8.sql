-- A project of nobody is what a template was made of: its newest version is what people begin with.
alter table projects drop constraint projects_owner,
  add constraint projects_owner check (num_nonnulls(person_id, team_id) <= 1);
