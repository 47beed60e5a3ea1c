import { type Component, lazy, Suspense } from "solid-js";

/** Loads a panel when it is first opened. The panels that stand open meanwhile stay. */
export function onDemand<Props extends object>(load: () => Promise<Component<Props>>): Component<Props> {
  const Loaded = lazy(async () => ({ default: await load() }));
  return (props) => (
    <Suspense>
      <Loaded {...props} />
    </Suspense>
  );
}
