-- Whoever loses a seat, a project or a sign-in loses the open room, too: each copy of the program is told at once.
create function tell_of_rights() returns trigger language plpgsql as $$
begin
  notify velk_rights;
  return null;
end $$;

create trigger rights_ended after delete on sign_ins for each statement execute function tell_of_rights();
create trigger rights_ended after delete or update of seat on team_members
  for each statement execute function tell_of_rights();
create trigger rights_ended after update of owner_id on teams for each statement execute function tell_of_rights();
create trigger rights_ended after delete or update of person_id, team_id, deleted_at on projects
  for each statement execute function tell_of_rights();
