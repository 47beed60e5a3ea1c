import { type Accessor, batch, createSignal } from "solid-js";
import { createLatestRun } from "./latest";

/**
 * One thing that somebody changes: how far that is, for as long as it is open, and what is left to say afterwards.
 * Whoever signs in next finds neither.
 */
export function createTask<State extends object>(
  viewerId: Accessor<string | undefined>,
  onNewViewer?: () => void,
) {
  const [state, setState] = createSignal<State>();
  const [notice, setNotice] = createSignal("");
  const end = (text = "") =>
    batch(() => {
      setState(undefined);
      setNotice(text);
    });
  const { run, stop } = createLatestRun(viewerId, () =>
    batch(() => {
      onNewViewer?.();
      end();
    }),
  );
  return {
    state,
    setState,
    patch: (fields: Partial<State>): void => void setState((now) => now && { ...now, ...fields }),
    notice,
    setNotice,
    end,
    run,
    stop,
  };
}
