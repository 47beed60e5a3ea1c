/*
 * Draws a scene into a blob and shows it as an image through an object URL. Coming into view
 * starts a drawing, and so does an edit once things have been quiet for a while. Drawings wait
 * their turn in a queue that all thumbnails share, and the former picture stays up until a newer
 * one is ready.
 */
import type { EditorWorld } from "@document/world/core";
import { sceneRenderer } from "@editor/canvas/scene-thumbnail";
import { watchFrames } from "@templates/programs/shown-frames";
import { useWorld } from "@ui/controls";
import { cn } from "@ui/kit";
import { createEffect, createSignal, onCleanup, onMount, Show } from "solid-js";

const HEIGHT_PX = 96;
/** While a scene is edited, its small pictures follow this late. */
const REST_MS = 1000;

/** Scenes are drawn one after another: many of them at once would hold up the editor. */
let queue: Promise<unknown> = Promise.resolve();

function renderSceneThumbnail(
  world: EditorWorld,
  scene: number,
  isWanted: () => boolean,
): Promise<Blob | null> {
  // Whether it is still wanted is asked only when its turn comes, so a picture that scrolled away
  // or was superseded while waiting costs no drawing.
  const done = queue.then(() =>
    isWanted() ? (sceneRenderer.render?.(world, scene, HEIGHT_PX) ?? null) : null,
  );
  // The queue goes on from a promise that can't reject. Otherwise one failed drawing would keep
  // all later ones from starting.
  queue = done.catch(() => {});
  return done.catch(() => null);
}

/** A small picture of a scene at its playhead. It fills its container, and is drawn while it is in view. */
export function SceneThumbnail(props: { scene: number; contain?: boolean }) {
  const world = useWorld();
  const [address, setAddress] = createSignal<string>();
  const [isSeen, setSeen] = createSignal(false);
  const [edits, setEdits] = createSignal(0);
  let place!: HTMLElement;
  onMount(() => {
    // One delivery may hold several crossings; the last entry is the latest state.
    const observer = new IntersectionObserver((entries) => setSeen(entries.at(-1)!.isIntersecting));
    observer.observe(place);
    onCleanup(() => observer.disconnect());
  });
  createEffect(() => {
    const key = isSeen() && world.components.Key[props.scene];
    if (!key) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const unwatch = watchFrames(world, [key], () => {
      clearTimeout(timer);
      // Each call starts the wait again: calls at 0, 400 and 900 ms lead to one drawing, at 1900
      // ms.
      timer = setTimeout(() => setEdits((count) => count + 1), REST_MS);
    });
    onCleanup(() => {
      clearTimeout(timer);
      unwatch();
    });
  });
  createEffect(() => {
    // Read only to subscribe. A raised count runs the effect again, and its cleanup disowns the
    // request before it.
    edits();
    if (!isSeen()) return;
    let isWanted = true;
    onCleanup(() => {
      isWanted = false;
    });
    void renderSceneThumbnail(world, props.scene, () => isWanted).then((picture) => {
      // With no picture the former one stays.
      if (isWanted && picture) show(URL.createObjectURL(picture));
    });
  });
  const show = (url: string | undefined) => {
    const before = address();
    setAddress(url);
    // A blob is held in memory until its URL is revoked, so each URL goes as soon as another has
    // taken its place.
    if (before) URL.revokeObjectURL(before);
  };
  onCleanup(() => show(undefined));
  return (
    <span ref={place} class="absolute inset-0">
      <Show when={address()}>
        {(url) => (
          <img
            src={url()}
            alt=""
            draggable={false}
            class={cn("size-full", props.contain ? "object-contain" : "object-cover")}
          />
        )}
      </Show>
    </span>
  );
}
