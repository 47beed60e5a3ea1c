-- A project belongs to one person or to a team. A team's stay when whoever made them goes.
alter table projects
  alter column person_id drop not null,
  add column team_id uuid references teams on delete cascade,
  add constraint projects_owner check (num_nonnulls(person_id, team_id) = 1);
create index on projects (team_id) where team_id is not null;

-- Who saved it: a version gives a right only to those media that they could read.
alter table project_versions add column person_id uuid references people on delete set null;
update project_versions set person_id = projects.person_id from projects where projects.id = project_id;
create index on project_versions (person_id);

-- Who may read a project, and who may change it as far as their seat goes. All routes ask here.
create view project_rights as
  select id as project_id, person_id, deleted_at is not null as is_deleted, true as may_edit, false as has_ended
  from projects where person_id is not null
  union all
  select projects.id, team_members.person_id, deleted_at is not null, seat = 'editor' and owner_id is not null,
    owner_id is null
  from projects join teams on teams.id = projects.team_id join team_members on team_members.team_id = teams.id
  where team_members.person_id is not null;

-- Who edits a team's project just now: one person, on any number of devices.
create table edit_locks (
  project_id text not null references projects on delete cascade,
  sign_in_id uuid not null references sign_ins on delete cascade,
  until timestamptz(3) not null,
  primary key (project_id, sign_in_id)
);
create index on edit_locks (sign_in_id);

-- Media that a project needs stay when whoever uploaded them goes.
alter table objects alter column person_id drop not null, drop constraint objects_person_id_fkey,
  add foreign key (person_id) references people on delete set null;
