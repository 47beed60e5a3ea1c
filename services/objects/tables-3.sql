-- Of the file's bytes, by which the same ones are known again. Files from before have none.
alter table stored_files add column digest text;
