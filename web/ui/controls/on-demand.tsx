import { type Component, lazy, Suspense } from "solid-js";

/** What can't be loaded without a connection comes as soon as there is one. */
async function loadOnceOnline<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (navigator.onLine) throw error;
      await new Promise((online) => addEventListener("online", online, { once: true }));
    }
  }
}

/** Loads a panel when it is first opened; `Waiting` stands there until then. The panels that stand open meanwhile stay. */
export function onDemand<Props extends object>(
  load: () => Promise<Component<Props>>,
  Waiting: Component = () => null,
): Component<Props> {
  const Loaded = lazy(async () => ({ default: await loadOnceOnline(load) }));
  return (props) => (
    <Suspense fallback={<Waiting />}>
      <Loaded {...props} />
    </Suspense>
  );
}
