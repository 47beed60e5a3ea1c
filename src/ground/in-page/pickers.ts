/**
 * In the page's own world: the process takes over file inputs to learn the chosen paths, and must let go while a picker
 * of the page's own is open. Answers what hears that it has.
 */
export function pagePickers(
  say: (message: { picking: boolean }) => void,
  withoutKeys: <T>(action: () => Promise<T>) => Promise<T>,
): () => void {
  const waiting: (() => void)[] = [];
  const pages = window as unknown as Record<string, ((...args: unknown[]) => Promise<unknown>) | undefined>;
  for (const name of ["showOpenFilePicker", "showSaveFilePicker", "showDirectoryPicker"]) {
    const show = pages[name]?.bind(window);
    if (!show) continue;
    pages[name] = (...args) =>
      withoutKeys(async () => {
        await new Promise<void>((ready) => {
          waiting.push(ready);
          say({ picking: true });
        });
        return show(...args).finally(() => say({ picking: false }));
      });
  }
  return () => {
    for (const pick of waiting.splice(0)) pick();
  };
}
