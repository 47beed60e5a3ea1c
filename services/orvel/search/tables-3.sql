-- Letters as searches are compared: `normalizeSearchQuery` does the same to what somebody types.
create function orvel_plain(line text) returns text language sql immutable as $$
  select replace(replace(replace(replace(translate(lower(translate(
    regexp_replace(normalize(line, NFKD), '[\u0300-\u036f]', '', 'g'),
    'ẞÆŒÞØĐÐŁ’', 'ßæœþøđðł''')), 'øđðłı', 'oddli'), 'ß', 'ss'), 'æ', 'ae'), 'œ', 'oe'), 'þ', 'th')
$$;

create or replace function orvel_words(line text) returns tsvector language sql immutable as $$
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
update orvel_media set title = title;
