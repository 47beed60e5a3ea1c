-- A number that the database gives can't be taken along to another one.
alter table bookmarks drop column id;
