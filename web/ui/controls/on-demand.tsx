import { loadOnceOnline } from "@engine/page";
import { type Component, lazy, Suspense } from "solid-js";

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
