/*
 * Shows an endless plane of pictures on a canvas, with a DOM layer above it for the overlays and
 * the mark of the hovered tile. The plane's state sits in a controller obtained through the shared
 * Orvel context, while the painter, the listeners and the pending frame belong to one mount and
 * end with it. Changes reach the screen through request, which schedules a single draw. Each draw
 * paints, gives the layer the same camera, and then either asks for another frame or, once nothing
 * moves, publishes the resting tiles to the overlays.
 */
import { Button, EmptyState } from "@ui/kit";
import { useThemePreference } from "@ui/theme";
import { batch, createEffect, createSignal, on, onCleanup, onMount, Show } from "solid-js";
import { sharedInOrvel, useOrvel } from "../root/context";
import { cameraTransform } from "./camera";
import { createSpaceController } from "./controller";
import { type RestingPlane, SpaceMediaOverlays } from "./live-tiles";
import { type MarkedTile, TileMark } from "./mark";
import { createSpacePainter } from "./painter";
import { listenToSpace } from "./pointing";
import { SimilarImagesToast } from "./toast";

/**
 * The query object is live, so isStill answers with the setting at the moment of the call, not the
 * one at load.
 */
const stillness = matchMedia("(prefers-reduced-motion: reduce)");
const isStill = () => stillness.matches;

/** Somebody who comes back from a picture finds the plane as it was. */
const useSpace = sharedInOrvel(({ client, viewer, collection }) =>
  createSpaceController(client, () => viewer().id, { isStill, isGone: collection.isDeleted }),
);

/** What the computer's own setting means while the person has chosen nothing else. */
function createSpaceTheme() {
  const preference = useThemePreference();
  const query = matchMedia("(prefers-color-scheme: light)");
  // The signal mirrors the query because matchMedia alone would not make Solid run its readers
  // again.
  const [isLight, setLight] = createSignal(query.matches);
  const read = () => setLight(query.matches);
  query.addEventListener("change", read);
  onCleanup(() => query.removeEventListener("change", read));
  return () => {
    const chosen = preference();
    // A choice of "dark" wins on a light computer; "system" there gives "light". The signal is
    // read only under "system", so otherwise a change of the computer's setting wakes no reader.
    return chosen === "system" ? (isLight() ? "light" : "dark") : chosen;
  };
}

/**
 * Compares by value, so a new object with the same four fields does not wake the readers of hover.
 * Two nulls count as the same, since all their fields read as undefined.
 */
const isSameMark = (a: MarkedTile | null, b: MarkedTile | null) =>
  a?.tile === b?.tile && a?.x === b?.x && a?.y === b?.y && a?.hasOpenTag === b?.hasOpenTag;

/** Pictures on a plane without end. */
export function SpaceView() {
  const root = useOrvel();
  const space = useSpace();
  const theme = createSpaceTheme();
  const [hover, setHover] = createSignal<MarkedTile | null>(null, { equals: isSameMark });
  const [resting, setResting] = createSignal<RestingPlane | null>(null);
  let canvas!: HTMLCanvasElement;
  let layer!: HTMLDivElement;

  onMount(() => {
    // The canvas is opaque. Without a context nothing below is set up, and so nothing needs
    // cleaning up either.
    const context = canvas.getContext("2d", { alpha: false });
    if (!context) return;
    const painter = createSpacePainter({ context, space, theme });
    const listeners = new AbortController();
    let frame = 0;
    const look = listenToSpace(canvas, space, {
      hover,
      setHover,
      onOpen: (item) => root.openMedia(item),
      onPrewarm: root.warm,
      signal: listeners.signal,
    });
    function draw(time: number): void {
      // The resize observer calls draw directly, perhaps while a frame is waiting; cancelling that
      // one avoids painting twice. Setting frame to 0 lets request schedule again.
      cancelAnimationFrame(frame);
      frame = 0;
      const size = { width: canvas.clientWidth, height: canvas.clientHeight };
      const isMoving = painter.drawSpaceFrame(time, size);
      // Read after painting, so that the layer follows the camera as this frame left it.
      const view = space.camera.view();
      layer.style.transform = cameraTransform(view, size);
      layer.style.setProperty("--space-scale", String(view.scale));
      // What stands above the plane would hide how it changes.
      if (space.transition()) batch(() => [setHover(null), setResting(null)]);
      if (isMoving) request();
      else {
        // Tiles, view and size are stored together from one frame, so the overlays get a
        // consistent picture of the plane. While it moves, the last value stays and travels with
        // the layer's transform.
        setResting({ tiles: painter.liveTiles(), view, size });
        look();
      }
    }
    const request = () => {
      // A frame's id is never 0, so several requests before the next frame lead to one draw.
      frame ||= requestAnimationFrame(draw);
    };
    const rest = space.activate(request);
    // A canvas of another size is empty until it is drawn on: at once, before anybody sees it.
    const observer = new ResizeObserver(() => draw(performance.now()));
    // Observing also reports the first size, which brings the first draw. This box counts device
    // pixels, so a change of pixel density is noticed even where the CSS size stays the same.
    observer.observe(canvas, { box: "device-pixel-content-box" });
    // Deferred, so that only later changes of the theme invalidate the plane, not the mount
    // itself.
    createEffect(on(theme, space.invalidate, { defer: true }));
    if (root.takeOpened()) canvas.focus({ preventScroll: true });
    onCleanup(() => {
      // The painter closes last, once the frame, the observer and the listeners that could still
      // lead to it have been stopped.
      rest();
      cancelAnimationFrame(frame);
      observer.disconnect();
      listeners.abort();
      painter.close();
    });
  });

  function closeSimilar(): void {
    space.closeSimilar();
    // The button that had the focus is gone.
    canvas.focus({ preventScroll: true });
  }

  return (
    <main
      aria-label="Space"
      data-asset-count={space.count()}
      data-loading={space.loading()}
      class="space-shell relative h-[calc(100%-var(--app-header-height))] overflow-hidden"
    >
      <canvas
        ref={canvas}
        tabIndex={0}
        aria-label="Zoomable media grid"
        data-hovering-media={hover() ? "" : undefined}
        class="space-canvas block size-full cursor-grab touch-none select-none outline-none focus-visible:outline-2 focus-visible:outline-ring focus-visible:-outline-offset-2 data-[dragging]:cursor-grabbing data-[hovering-media]:cursor-pointer"
      />
      <div
        ref={layer}
        aria-hidden="true"
        class="space-media-layer pointer-events-none absolute top-0 left-0 size-0 origin-top-left"
      >
        <SpaceMediaOverlays plane={resting()} marked={hover()} />
        <Show when={hover()}>{(marked) => <TileMark marked={marked()} theme={theme()} />}</Show>
      </div>
      <Show when={space.count() === 0 && (space.failed() || !space.hasMore())}>
        <div role="status" class="space-notice absolute inset-0 grid place-items-center">
          <EmptyState
            page
            class="rounded-xl border border-border bg-background px-8 py-6 shadow-panel"
            title={space.failed() ? "Space couldn't load." : "Nothing to explore yet."}
            action={
              <Show when={space.failed()}>
                <Button variant="secondary" class="space-notice-action" onClick={space.retry}>
                  Try again
                </Button>
              </Show>
            }
          />
        </div>
      </Show>
      <Show when={space.search()}>
        {(search) => <SimilarImagesToast search={search()} onClose={closeSimilar} />}
      </Show>
    </main>
  );
}
