/** The short names by which an assistant knows boards and saves: a letter and the first digits of the id. */
export type ReferenceLetter = "b" | "s" | "f";

const FIRST_DIGITS = 6;
const REFERENCE = /^[bsf]([\da-f]{6,32})$/;
const UUID = /[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}/gi;

const digitsOf = (id: string) => id.replaceAll("-", "").toLowerCase();

export interface References {
  /** The one for an id: the first that it ever got, else a new one with this letter. */
  of(letter: ReferenceLetter, id: string): string;
  /** Throws for what is none. `place` tells the assistant where in its plan it stands. */
  idOf(value: unknown, place: string): string;
  /** The text with references in place of ids. */
  instead(text: string): string;
}

export function createReferences(): References {
  const byId = new Map<string, string>();
  const byReference = new Map<string, string>();

  function find(said: string): string | undefined {
    const id = byReference.get(said);
    const digits = REFERENCE.exec(said)?.[1];
    if (id || !digits) return id;
    // With more or fewer digits, or another letter, it still stands for the only one that it can mean.
    const [only, ...others] = [...byId.keys()].filter((known) => digitsOf(known).startsWith(digits));
    return others.length ? undefined : only;
  }

  return {
    of(letter, id) {
      const known = byId.get(id);
      if (known) return known;
      const digits = digitsOf(id);
      let length = FIRST_DIGITS;
      while (byReference.has(letter + digits.slice(0, length)) && length < digits.length) length += 2;
      const reference = letter + digits.slice(0, length);
      byId.set(id, reference);
      byReference.set(reference, id);
      return reference;
    },
    idOf(value, place) {
      if (typeof value !== "string")
        throw new Error(`${place}: expected a reference like s3fa2c1 or b9d04e2.`);
      const id = find(value.trim().toLowerCase());
      if (id) return id;
      throw new Error(
        `${place}: "${value}" is not a reference you were given. Read orvel_library (or search) first.`,
      );
    },
    instead: (text) => text.replace(UUID, (id) => byId.get(id.toLowerCase()) ?? id),
  };
}
