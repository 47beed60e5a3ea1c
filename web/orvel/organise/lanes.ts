/** Does the work for all of a list, so many at the same time; the answers stand in the list's order. */
export async function inLanes<Item, Answer>(
  items: readonly Item[],
  lanes: number,
  work: (item: Item) => Promise<Answer>,
): Promise<Answer[]> {
  const answers: Answer[] = [];
  const open = items.entries();
  await Promise.all(
    Array.from({ length: lanes }, async () => {
      for (const [at, item] of open) answers[at] = await work(item);
    }),
  );
  return answers;
}
