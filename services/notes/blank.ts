/** Where a file holds more than is seen and heard of it, and what stands there in a copy: `head`, then nothing. */
export interface Blank {
  start: number;
  end: number;
  head: Uint8Array;
}

/** Reads some bytes of a file, up to `end`. */
export type ReadBytes = (start: number, end: number) => Promise<Buffer>;

/** The bytes of a file from `start` on with nothing in these places, which stand in their order. */
export async function* leaveBlank(
  bytes: AsyncIterable<Buffer> | Iterable<Buffer>,
  blanks: readonly Blank[],
  start = 0,
) {
  let at = start;
  let first = 0;
  for await (const piece of bytes) {
    const end = at + piece.length;
    const bare = Buffer.from(piece);
    for (let next = first; next < blanks.length && blanks[next]!.start < end; next++) {
      const blank = blanks[next]!;
      const from = Math.max(blank.start, at);
      if (from < blank.end) {
        bare.fill(0, from - at, Math.min(blank.end, end) - at);
        const head = blank.head.subarray(from - blank.start, end - blank.start);
        bare.set(head, from - at);
      }
      if (next === first && blank.end <= end) first++;
    }
    yield bare;
    at = end;
  }
}
