/** Work that is due later: one piece at most under each name. */
export function createTimers<Name extends string>() {
  const running = new Map<Name, ReturnType<typeof setTimeout>>();
  let isStopped = false;
  const cancel = (name: Name) => {
    clearTimeout(running.get(name));
    running.delete(name);
  };
  return {
    cancel,
    /** Does nothing while such work is due already. */
    later(name: Name, delayMs: number, work: () => void): void {
      if (running.has(name) || isStopped) return;
      const run = () => {
        running.delete(name);
        work();
      };
      running.set(name, setTimeout(run, delayMs));
    },
    stop(): void {
      isStopped = true;
      for (const name of [...running.keys()]) cancel(name);
    },
  };
}
