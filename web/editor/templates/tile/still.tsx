import { fetchOrKept } from "@engine/page";
import { createSignal, onCleanup, Show } from "solid-js";

/** Null where the browser keeps no copy. */
async function readKept(url: string): Promise<Blob | null> {
  const answer = await fetchOrKept(url).catch(() => null);
  return answer?.ok ? answer.blob() : null;
}

/**
 * The picture of a template. Without a connection the browser shows no picture that it would first ask about, even where
 * it keeps it: then the copy stands in.
 */
export function Still(props: { url: string; class: string; lazy?: boolean }) {
  const [copy, setCopy] = createSignal<string>();
  const [isLost, setLost] = createSignal(false);
  onCleanup(() => URL.revokeObjectURL(copy() ?? ""));
  const fallBack = async () => {
    const kept = copy() ? null : await readKept(props.url);
    if (kept) setCopy(URL.createObjectURL(kept));
    else setLost(true);
  };
  return (
    <Show when={!isLost()}>
      <img
        // Set before the address, or the picture is asked for at once.
        loading={props.lazy ? "lazy" : "eager"}
        decoding="async"
        src={copy() ?? props.url}
        alt=""
        draggable={false}
        class={props.class}
        onError={fallBack}
      />
    </Show>
  );
}
