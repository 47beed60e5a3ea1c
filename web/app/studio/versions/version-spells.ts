/** Whoever rests for so long begins another spell. */
const REST_MS = 10 * 60_000;
/** A long day's work is more than one row. */
const SPELL_MS = 60 * 60_000;
/** An older or newer picture would show another film. */
const NEAR_MS = 60 * 60_000;

interface Saved {
  created_at: string;
}

const timeOf = ({ created_at }: Saved) => new Date(created_at).getTime();

/** Versions of one editing spell each, the newest first as they came. */
export function findSpells<Version extends Saved>(versions: readonly Version[]): Version[][] {
  const spells: Version[][] = [];
  for (const version of versions) {
    const spell = spells.at(-1);
    const isOne =
      spell &&
      timeOf(spell.at(-1)!) - timeOf(version) < REST_MS &&
      timeOf(spell[0]!) - timeOf(version) < SPELL_MS;
    if (isOne) spell.push(version);
    else spells.push([version]);
  }
  return spells;
}

/** The picture of a version, or else of the one that was saved nearest to it. */
export function findNearestPicture<Version extends Saved & { picture?: Blob }>(
  version: Version,
  versions: readonly Version[],
): Version | undefined {
  if (version.picture) return version;
  const distance = (other: Version) => Math.abs(timeOf(other) - timeOf(version));
  return versions
    .filter((other) => other.picture && distance(other) < NEAR_MS)
    .reduce<Version | undefined>(
      (best, other) => (best && distance(best) <= distance(other) ? best : other),
      undefined,
    );
}
