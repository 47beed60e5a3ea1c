import { isRecord } from "@contracts/values";

// Some settings of templates are lists: photos with all that is set for them, pins of a camera, zooms of a recording. People
// add, move, change and remove single entries, also several people at once. So in the document each entry has an id, and
// lies apart: "zooms/ID" holds its place among the others, and "zooms.depth/ID" one of its values. Whoever changes a value
// touches no other, and it goes wherever its entry goes. Whoever draws or edits a template gets plain lists.

type Settings = Readonly<Record<string, unknown>>;

interface Entry {
  id: string;
  /** Its place: entries stand in the order of these numbers. */
  at: number;
  values: Settings;
}

/** What is set for photos stands in lists beside that of the photos, each with an item for each photo. */
const PHOTOS = "photos";
const OF_PHOTOS: Readonly<Record<string, string>> = {
  image: "images",
  hidden: "__velkHiddenImageSlots",
  crop: "__velkSlotCrops",
  look: "__velkSlotLooks",
  tint: "__velkSlotTints",
  trim: "__velkSlotTrims",
};
/** What stands there for a photo without such a setting. */
const NOTHING: Settings = { image: "", hidden: false };

const isSet = (item: unknown) => item !== undefined && item !== null && item !== false;

function photosIn(settings: Settings): Settings[] {
  const lists = Object.entries(OF_PHOTOS).map(([value, name]) => {
    const list = settings[name];
    return [value, Array.isArray(list) ? (list as unknown[]) : []] as const;
  });
  const count = Math.max(...lists.map(([, { length }]) => length));
  return Array.from({ length: count }, (_, place) => {
    const set = lists.flatMap(([value, list]) => (isSet(list[place]) ? [[value, list[place]] as const] : []));
    return set.length ? Object.fromEntries(set) : { hidden: false };
  });
}

const listsOf = (photos: readonly Settings[]): Settings =>
  Object.fromEntries(
    Object.entries(OF_PHOTOS).flatMap(([value, name]) => {
      const length = photos.findLastIndex((photo) => isSet(photo[value])) + 1;
      const list = photos.slice(0, length).map((photo) => photo[value] ?? NOTHING[value] ?? null);
      return length ? [[name, list]] : [];
    }),
  );

const isEntryList = (value: unknown): value is readonly Settings[] =>
  Array.isArray(value) && value.every((entry) => isRecord(entry));

/** A short name for a value, the same on all devices. */
function nameFor(value: unknown): string {
  let hash = 0x811c9dc5;
  for (const letter of JSON.stringify(value)) hash = Math.imul(hash ^ letter.codePointAt(0)!, 0x01000193);
  return (hash >>> 0).toString(26).replace(/\d/g, (digit) => "qrstuvwxyz"[Number(digit)]!);
}

/** How much of one entry is in another. What a photo shows says more than all that is set for it. */
const likeness = (a: Settings, b: Settings) =>
  Object.keys(a).reduce((sum, name) => {
    const isSame = JSON.stringify(a[name]) === JSON.stringify(b[name]);
    return sum + (isSame ? (name === "image" ? 100 : 1) : 0);
  }, 0);

/** The ids of entries: those that they had, wherever they stand now. */
function identify(list: readonly Settings[], before: readonly Entry[]): string[] {
  const ids: (string | undefined)[] = list.map(({ id }, at) =>
    typeof id === "string" && id && list.findIndex((entry) => entry.id === id) === at ? id : undefined,
  );
  const unknown = [...list.keys()].filter((at) => ids[at] === undefined);
  const left = new Set([...before.keys()].filter((at) => !ids.includes(before[at]!.id)));
  const take = (at: number, from: number) => {
    ids[at] = before[from]!.id;
    left.delete(from);
  };
  const texts = before.map(({ values }) => JSON.stringify(values));
  for (const at of unknown) {
    const text = JSON.stringify(list[at]);
    const same = [at, ...left].find((from) => left.has(from) && texts[from] === text);
    if (same !== undefined) take(at, same);
  }
  const pairs = unknown
    .filter((at) => ids[at] === undefined)
    .flatMap((at) => [...left].map((from) => ({ at, from, like: likeness(before[from]!.values, list[at]!) })))
    // One that has nothing of another took its place, unless there are more or fewer places now.
    .filter(({ at, from, like }) => like > 0 || (at === from && list.length === before.length))
    .sort((a, b) => b.like - a.like || Math.abs(a.at - a.from) - Math.abs(b.at - b.from) || a.at - b.at);
  for (const { at, from } of pairs) if (ids[at] === undefined && left.has(from)) take(at, from);
  const taken = new Set<string | undefined>([...ids, ...before.map(({ id }) => id)]);
  return ids.map((known, at) => {
    if (known !== undefined) return known;
    const name = nameFor(list[at]!.image ?? list[at]);
    let id = name;
    for (let count = 2; taken.has(id); count++) id = `${name}${nameFor(count)}`;
    taken.add(id);
    return id;
  });
}

/** The places in a list of the longest run of rising numbers. */
function longestRise(numbers: readonly (number | undefined)[]): Set<number> {
  const ends: number[] = [];
  const previous = new Map<number, number | undefined>();
  for (const [at, number] of numbers.entries()) {
    if (number === undefined) continue;
    const found = ends.findIndex((end) => numbers[end]! >= number);
    const length = found < 0 ? ends.length : found;
    previous.set(at, ends[length - 1]);
    ends[length] = at;
  }
  const run = new Set<number>();
  for (let at = ends.at(-1); at !== undefined; at = previous.get(at)) run.add(at);
  return run;
}

/** Places for entries in their order. As many as can keep theirs do. */
function placesFor(known: readonly (number | undefined)[]): number[] {
  const kept = longestRise(known);
  const places: number[] = [];
  for (let at = 0; at < known.length; at++) {
    if (kept.has(at)) {
      places.push(known[at]!);
      continue;
    }
    let next = at;
    while (next < known.length && !kept.has(next)) next++;
    const low = places.at(-1) ?? (next < known.length ? known[next]! - (next - at) - 1 : 0);
    const high = next < known.length ? known[next]! : low + (next - at) + 1;
    places.push(low + (high - low) / (next - at + 1));
  }
  // Between two places there is room for some fifty more, one after the other.
  const isRising = places.every((place, at) => at === 0 || place > places[at - 1]!);
  return isRising ? places : places.map((_, at) => at + 1);
}

/** The entries of each list that lies apart, in their order. */
function entriesIn(settings: Settings): Map<string, Entry[]> {
  const lists = new Map<string, Map<string, Entry>>();
  const values: [list: string, id: string, name: string, value: unknown][] = [];
  for (const [key, value] of Object.entries(settings)) {
    const end = key.indexOf("/");
    if (end < 0) continue;
    const [list, name] = key.slice(0, end).split(".") as [string, string?];
    const id = key.slice(end + 1);
    if (name !== undefined) values.push([list, id, name, value]);
    else if (typeof value === "number") {
      if (!lists.has(list)) lists.set(list, new Map());
      lists.get(list)!.set(id, { id, at: value, values: {} });
    }
  }
  // Of an entry that somebody has removed, another person may have changed a value.
  for (const [list, id, name, value] of values) {
    const entry = lists.get(list)?.get(id);
    if (entry) entry.values = { ...entry.values, [name]: value };
  }
  const inOrder = (a: Entry, b: Entry) => a.at - b.at || (a.id < b.id ? -1 : 1);
  // Only a place is left of one that somebody has moved while another person removed it.
  const isWhole = ({ values }: Entry) => Object.keys(values).length > 0;
  return new Map(
    Array.from(lists, ([list, entries]) => [list, [...entries.values()].filter(isWhole).sort(inOrder)]),
  );
}

/** Settings as the document holds them. `before` is what it held until now: entries keep their ids. */
export function takeEntriesApart(settings: Settings, before: Settings = {}): Settings {
  const known = entriesIn(before);
  const ofPhotos = new Set(Object.values(OF_PHOTOS));
  const apart: Record<string, unknown> = {};
  for (const [name, value] of [...Object.entries(settings), [PHOTOS, photosIn(settings)] as const]) {
    if (ofPhotos.has(name)) continue;
    if (!isEntryList(value)) {
      apart[name] = value;
      continue;
    }
    // Also one without entries is there.
    if (name !== PHOTOS) apart[name] = [];
    const entries = known.get(name) ?? [];
    const ids = identify(value, entries);
    const places = placesFor(ids.map((id) => entries.find((entry) => entry.id === id)?.at));
    for (const [at, id] of ids.entries()) {
      apart[`${name}/${id}`] = places[at];
      for (const [field, item] of Object.entries(value[at]!)) {
        if (item !== undefined) apart[`${name}.${field}/${id}`] = item;
      }
    }
  }
  return apart;
}

/** Settings as those who draw and edit templates know them, with `images` among them. */
export function putEntriesTogether(settings: Settings): Settings & { images: string[] } {
  const whole: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(settings)) if (!key.includes("/")) whole[key] = value;
  const lists = entriesIn(settings);
  for (const [name, entries] of lists) {
    if (name !== PHOTOS) whole[name] = entries.map(({ values }) => values);
  }
  const photos = (lists.get(PHOTOS) ?? []).map(({ values }) => values);
  return { ...whole, images: [], ...listsOf(photos) };
}
