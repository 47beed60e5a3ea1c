-- Two pages of one sign-in hold a lock each: what one of them gives back the other one keeps.
alter table edit_locks add column page text not null default '', drop constraint edit_locks_pkey,
  add primary key (project_id, sign_in_id, page);
