import { isOtherBuildThere, loadPart } from "@ground/page";
import { type Component, createSignal, lazy, onCleanup, onMount, Show, Suspense } from "solid-js";
import { Dynamic } from "solid-js/web";

const LATE_MS = 300;
let awaited = 0;

/** What opens over the page has no place yet. That it comes is told by the pointer. */
function WaitingPointer(): null {
  const count = (by: number) => {
    awaited += by;
    document.documentElement.toggleAttribute("data-waiting", awaited > 0);
  };
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    count(1);
  }, LATE_MS);
  onCleanup(() => {
    clearTimeout(timer);
    if (isLate) count(-1);
  });
  return null;
}

/** For what counts as open it would never be opened again. */
function Missing(props: { onClose?(): void }): null {
  onMount(() => props.onClose?.());
  return null;
}

/**
 * Loads a panel when it is first opened; `Waiting` stands there until then. The panels that stand open meanwhile stay. One
 * that can't be had is left out until it is opened again: `onClose` tells whoever holds it open.
 */
export function onDemand<Props extends object>(
  load: () => Promise<Component<Props>>,
  Waiting: Component = WaitingPointer,
): Component<Props & { onClose?(): void }> {
  const begin = () =>
    lazy(async () => {
      try {
        return { default: await loadPart(load) };
      } catch (error) {
        console.error("[velk] a part of the page could not be loaded", error);
        Loaded = begin();
        return { default: Missing };
      }
    });
  let Loaded = begin();
  return (props) => (
    <Suspense fallback={<Waiting />}>
      <Loaded {...props} />
    </Suspense>
  );
}

type LoadPage = () => Promise<{ default: Component }>;

/** Loads a page when it is first shown. Where it can't be had, `Problem` stands for it until it can. */
export const laterPage = (
  load: LoadPage,
  Problem: Component<{ onRetry(): void; isRetrying: boolean }>,
): Component =>
  lazy(() =>
    load().catch((error) => {
      console.error("[velk] a page could not be loaded", error);
      const [found, setFound] = createSignal<{ default: Component }>();
      const [isTrying, setTrying] = createSignal(false);
      async function retry() {
        setTrying(true);
        setFound(await load().catch(() => undefined));
        // A newer build has it under another name. The same one would lack it again, and reload for ever.
        if (!found() && (await isOtherBuildThere().catch(() => false))) location.reload();
        setTrying(false);
      }
      return {
        default: () => (
          <Show when={found()} fallback={<Problem onRetry={retry} isRetrying={isTrying()} />}>
            {(page) => <Dynamic component={page().default} />}
          </Show>
        ),
      };
    }),
  );
