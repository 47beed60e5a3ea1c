-- English word forms, but no word is too common to be looked for: pictures are taken "from above".
create text search dictionary orvel_forms (template = snowball, language = english);
create text search configuration orvel (copy = simple);
alter text search configuration orvel
  alter mapping for asciiword, asciihword, hword_asciipart, word, hword, hword_part with orvel_forms;

alter table orvel_media
  add column words tsvector,
  -- The first digit of each channel of its colours, in their order.
  add column shades text[];

-- Letters as searches are compared: `normalizeSearchQuery` does the same to what somebody types.
create function orvel_plain(line text) returns text language sql immutable as $$
  select replace(replace(replace(replace(translate(lower(translate(
    regexp_replace(normalize(line, NFKD), '[\u0300-\u036f]', '', 'g'),
    'ẞÆŒÞØĐÐŁ’', 'ßæœþøđðł''')), 'øđðłı', 'oddli'), 'ß', 'ss'), 'æ', 'ae'), 'œ', 'oe'), 'þ', 'th')
$$;

create function orvel_words(line text) returns tsvector language sql immutable as $$
  select to_tsvector('orvel',
    regexp_replace(regexp_replace(regexp_replace(regexp_replace(regexp_replace(
      regexp_replace(replace(plain, '''', ''), '[^a-z0-9]+', ' ', 'g')
        -- What an apostrophe joins is found by its parts, too: "l'été" by "été".
        || ' ' || array_to_string(array(
          select translate(joined[1], '''', ' ')
          from regexp_matches(plain, '[a-z0-9]+(?:''[a-z0-9]+)+', 'g') as joined
        ), ' '),
      '\mwhitebackround\M', 'white background', 'g'), '\m(backround|bg)\M', 'background', 'g'),
      '\mcolour\M', 'color', 'g'), '\mgrey\M', 'gray', 'g'), '\mmonochrome\M', 'black white', 'g'))
  from orvel_plain(line) as plain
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

-- Without a server that tidies up, what was added lately would lie unsorted, and each search would read all of it.
create index on orvel_media using gin (words) with (fastupdate = off);
create index on orvel_media using gin (shades) with (fastupdate = off);
