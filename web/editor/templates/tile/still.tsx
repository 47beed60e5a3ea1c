import { fetchOrKept } from "@ground/page";
import type { ListedTemplate } from "@templates/catalogue/listing";
import { templatePicture } from "@templates/catalogue/listing";
import { useNearViewport } from "@ui/controls/near-view";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";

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

/** The picture of a template. One that was made without a picture is drawn once somebody comes near. */
export function TemplateStill(props: {
  template: Pick<ListedTemplate, "key" | "arrived">;
  class: string;
  lazy?: boolean;
}) {
  return (
    <Show when={templatePicture(props.template)} fallback={<DrawnStill {...props} />}>
      {(url) => <Still lazy={props.lazy} url={url()} class={props.class} />}
    </Show>
  );
}

function DrawnStill(props: { template: Pick<ListedTemplate, "key">; class: string }) {
  const { ref, isNear } = useNearViewport();
  const [url, setUrl] = createSignal<string>();
  let takeBack = () => {};
  let isGone = false;
  async function draw() {
    const { catalogueEntry, requestStill } = await import("@templates/catalogue/previews");
    const entry = catalogueEntry(props.template.key);
    if (entry && !isGone) takeBack = requestStill(entry, setUrl);
  }
  createEffect(() => isNear() && void draw());
  onCleanup(() => {
    isGone = true;
    takeBack();
  });
  return (
    <span ref={ref} class={props.class}>
      <Show when={url()}>{(drawn) => <Still url={drawn()} class="size-full object-cover" />}</Show>
    </span>
  );
}
