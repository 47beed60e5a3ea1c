-- English word forms, but no word is too common to be looked for: pictures are taken "from above".
create text search dictionary orvel_forms (template = snowball, language = english);
create text search configuration orvel (copy = simple);
alter text search configuration orvel
  alter mapping for asciiword, asciihword, hword_asciipart, word, hword, hword_part with orvel_forms;

alter table orvel_media
  add column words tsvector,
  -- The first digit of each channel of its colours, in their order.
  add column shades text[];

-- In the spellings of searches.
create function orvel_words(line text) returns tsvector language sql immutable as $$
  select to_tsvector('orvel', replace(replace(lower(line), 'colour', 'color'), 'grey', 'gray'))
$$;

-- Whoever puts pictures on the wall or changes them needn't know how they are found.
create function orvel_describe_media() returns trigger language plpgsql as $$
begin
  new.words :=
    setweight(orvel_words(new.tags[1:3]::text), 'A')
    || setweight(orvel_words(new.title || ' ' || new.tags[4:]::text), 'B')
    || setweight(orvel_words(concat_ws(' ', new.description, new.color_words::text,
         translate(substring(new.source_url from '^https?://([^/:?#]+)'), '.', ' '))), 'C');
  new.shades := array(
    select substr(color, 2, 1) || substr(color, 4, 1) || substr(color, 6, 1) from unnest(new.colors) as color
  );
  return new;
end $$;
create trigger orvel_describe_media before insert or update of title, tags, description, color_words, source_url, colors
  on orvel_media for each row execute function orvel_describe_media();
update orvel_media set title = title;

create index on orvel_media using gin (words);
create index on orvel_media using gin (shades);
