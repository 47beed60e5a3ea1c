-- Those of which somebody has yet to note what their newest versions name: always few.
create index on projects (id) where media_version < version;
