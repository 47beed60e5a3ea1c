const distance = (a: DOMRect, b: DOMRect) => Math.abs(a.left - b.left);

/** The item beside, above or below one, as they stand on the page; the next row may belong to another group. */
function neighbourOf(items: readonly HTMLElement[], index: number, key: string): HTMLElement | undefined {
  if (key === "ArrowLeft") return items[index - 1];
  if (key === "ArrowRight") return items[index + 1];
  if (key !== "ArrowUp" && key !== "ArrowDown") return undefined;
  const here = items[index]!.getBoundingClientRect();
  const others = key === "ArrowDown" ? items.slice(index + 1) : items.slice(0, index).reverse();
  const isOtherRow = (place: DOMRect) =>
    key === "ArrowDown" ? place.top >= here.bottom : place.bottom <= here.top;
  let best: { item: HTMLElement; place: DOMRect } | undefined;
  for (const item of others) {
    const place = item.getBoundingClientRect();
    if (!isOtherRow(place)) continue;
    if (best && best.place.top !== place.top) break;
    if (!best || distance(place, here) < distance(best.place, here)) best = { item, place };
  }
  return best?.item;
}

/** Moves the focus between many items, of which the Tab key would only ever reach the first few. */
export function moveFocusByArrows(event: KeyboardEvent, items: readonly HTMLElement[]): void {
  if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return;
  const index = items.findIndex((item) => item.contains(event.target as Node));
  const next = index < 0 ? undefined : neighbourOf(items, index, event.key);
  if (!next) return;
  event.preventDefault();
  (next.matches("button") ? next : next.querySelector("button"))?.focus();
}
