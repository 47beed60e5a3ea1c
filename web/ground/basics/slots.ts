/**
 * Places that a module leaves open for rooms above it. Until somebody provides a member, its stand-in serves. Each
 * is provided once: two that both mean to fill one place would silently replace each other.
 */

interface Book {
  name: string;
  standIns: Record<string, unknown>;
  /** Who provided which member; the name of the module only while developing. */
  owners: Map<string, string>;
}

const books = new Map<object, Book>();

/**
 * In place of a stand-in, for what must be there by the time it is asked for. A forgotten part is told of while
 * developing; people lose one step, and not all that they were at.
 */
export const NEEDED = Symbol("needed");
type StandIns<T> = { [Member in keyof T]: T[Member] | typeof NEEDED };

function sayMissing(place: string): void {
  if (import.meta.env?.DEV) throw new Error(`"${place}" is asked for before anybody provides it`);
}

/** A record of functions or values that other rooms provide; `name` is for messages. */
export function createSlots<T extends object>(name: string, members: StandIns<T>): T {
  const standIns = Object.fromEntries(
    Object.entries(members).map(([member, standIn]) => [
      member,
      standIn === NEEDED ? () => sayMissing(`${name}.${member}`) : standIn,
    ]),
  );
  const slots = { ...standIns } as T;
  books.set(slots, { name, standIns, owners: new Map() });
  return slots;
}

function bookOf(slots: object): Book {
  const book = books.get(slots);
  if (!book) throw new Error("These are no slots");
  return book;
}

/** The module that called `provide`, by which a module that was edited and loaded anew is known again. */
const callingModule = (): string =>
  import.meta.hot ? (new Error().stack?.split("\n")[3]?.match(/\w+:\/\/[^?:]*:?\d*[^?:]*/)?.[0] ?? "") : "";

/** Fills places for good; what it returns leaves them to their stand-ins again. */
export function provide<T extends object>(slots: T, members: Partial<T>): () => void {
  const { name, standIns, owners } = bookOf(slots);
  const module = callingModule();
  for (const member in members) {
    if (owners.has(member) && !(module && owners.get(member) === module)) {
      throw new Error(`"${name}.${member}" is provided twice`);
    }
  }
  for (const member in members) owners.set(member, module);
  Object.assign(slots, members);
  return () => {
    for (const member in members) {
      if (slots[member] !== members[member]) continue;
      owners.delete(member);
      slots[member] = standIns[member] as T[typeof member];
    }
  };
}

/** For tests: takes places whoever has them; what it returns gives them back. */
export function lendSlots<T extends object>(slots: T, members: Partial<T>): () => void {
  bookOf(slots);
  const before: Partial<T> = {};
  for (const member in members) before[member] = slots[member];
  Object.assign(slots, members);
  return () => void Object.assign(slots, before);
}

/** The members that nobody provides, as "name.member". */
export const emptySlots = (): string[] =>
  [...books.values()].flatMap(({ name, standIns, owners }) =>
    Object.keys(standIns)
      .filter((member) => !owners.has(member))
      .map((member) => `${name}.${member}`),
  );
