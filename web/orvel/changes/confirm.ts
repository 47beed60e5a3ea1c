/** How the service stands to a change: as wanted, as it was before, or changed by somebody else. */
export type Standing = "done" | "open" | "changed";

/**
 * Makes a change whose outcome is never guessed: reads, writes only where that is still wanted, and reads again, since
 * neither an answer nor its absence says what happened. Whoever keeps the change after a failure and calls this again
 * with the same one never makes it twice.
 */
export async function confirmChange<Found>(
  signal: AbortSignal,
  {
    read,
    compare,
    write,
  }: {
    read(): Promise<Found>;
    compare(found: Found): Standing;
    write(): Promise<unknown>;
  },
): Promise<{
  found: Found;
  standing: Standing /** Why the service refused, where it did. */;
  refusal?: unknown;
}> {
  const before = await read();
  signal.throwIfAborted();
  const standing = compare(before);
  if (standing !== "open") return { found: before, standing };
  const refusal = await write().then(
    () => undefined,
    (error: unknown) => error,
  );
  signal.throwIfAborted();
  const found = await read();
  signal.throwIfAborted();
  return { found, standing: compare(found), refusal };
}
