import type { BentoParams } from "./state";

type Blocks = Pick<BentoParams, "blocks">;

/**
 * The picture of each place in the list after blocks were added or taken away, so that the others keep theirs. A new
 * block gets one that nobody showed; that of a block which is gone comes last.
 */
export function keepPictures(before: Blocks, after: Blocks, count: number): number[] {
  const owned = new Map(before.blocks.slice(0, count).map(({ id }, at) => [id, at]));
  const kept = after.blocks.slice(0, count).map(({ id }) => owned.get(id));
  const isFree = (at: number) => !kept.includes(at);
  const all = Array.from({ length: count }, (_, at) => at);
  const isUnseen = (at: number) => at >= before.blocks.length;
  const free = [
    ...all.filter((at) => isUnseen(at) && isFree(at)),
    ...all.filter((at) => !isUnseen(at) && isFree(at)),
  ];
  return all.map((at) => kept[at] ?? free.shift()!);
}
