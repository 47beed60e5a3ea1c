import { type BentoParams, sameBentoPlace } from "./state";

type Arranged = Pick<BentoParams, "blocks" | "layouts">;

/** The picture of the block that another layout shows in the same place: a new layout begins as a copy. */
function pictureBeside({ layouts }: Arranged, id: string, pictures: ReadonlyMap<string, number>) {
  const own = layouts.find(({ places }) => places[id]);
  for (const other of layouts) {
    if (other === own || !own || other.cols !== own.cols || other.rows !== own.rows) continue;
    for (const [twin, picture] of pictures) {
      const place = other.places[twin];
      if (place && sameBentoPlace(place, own.places[id]!)) return picture;
    }
  }
  return undefined;
}

/**
 * The pictures once blocks were added or taken away, as places in the list before, so that the others keep theirs. A new
 * block gets one that nobody showed, else one that is shown already. That of a block which is gone comes last.
 */
export function keepPictures(before: Arranged, after: Arranged, count: number): number[] {
  const all = Array.from({ length: count }, (_, at) => at);
  const isSame = before.blocks.every(({ id }, at) => id === after.blocks[at]?.id);
  if (!count || (isSame && before.blocks.length === after.blocks.length)) return all;
  const places = new Map(before.blocks.map(({ id }, at) => [id, at]));
  const pictures = new Map<string, number>();
  const free = new Set(all);
  const give = (id: string, picture: number) => {
    pictures.set(id, picture);
    free.delete(picture);
  };
  for (const { id } of after.blocks) {
    const at = places.get(id);
    if (at !== undefined && at < count) give(id, at);
  }
  const added = after.blocks.filter(({ id }) => !places.has(id));
  // Where there were too few, some blocks showed what others show, too.
  const repeating = after.blocks.filter(({ id }) => places.get(id)! >= count);
  const unseen = all.filter((at) => at >= before.blocks.length);
  for (const { id } of [...added, ...repeating]) {
    const [next] = [...unseen.filter((at) => free.has(at)), ...free];
    if (next !== undefined) give(id, next);
    else if (places.has(id)) give(id, places.get(id)! % count);
  }
  for (const { id } of added) {
    if (pictures.has(id)) continue;
    const at = after.blocks.findIndex((block) => block.id === id);
    give(id, pictureBeside(after, id, pictures) ?? (at + Math.ceil(count / 2)) % count);
  }
  const shown = after.blocks.map(({ id }) => pictures.get(id)!);
  if (free.size) return [...shown, ...free];
  // They repeat by themselves.
  const isRound = (length: number) => shown.every((picture, at) => picture === shown[at % length]);
  const length = shown.findIndex((_, at) => at + 1 >= count && isRound(at + 1)) + 1;
  return shown.slice(0, length || undefined);
}
