import { featuredTemplateBySlug } from "@templates/catalogue/listing";
import { cn } from "@ui/icons/classes";
import { createSignal, onCleanup, Show } from "solid-js";

/** A pointer that only passes by moves nothing. */
const REST_MS = 120;
/** A moving template takes one part in so many of the time. */
const SHARE = 4;

/** All that were asked to move. Only the last one does. */
const asked: object[] = [];

let scrolledAt = Number.NEGATIVE_INFINITY;
const noteScroll = () => {
  scrolledAt = performance.now();
};
const isScrolling = () => performance.now() - scrolledAt < REST_MS;

/** Shows a template in motion over its picture: the film that was made of it, else it is drawn. */
export function MovingPreview(props: { template: string; width?: number; class?: string }) {
  const [isShown, setShown] = createSignal(false);
  const [isLost, setLost] = createSignal(false);
  const film = () => featuredTemplateBySlug(props.template)?.arrived?.thumb;
  return (
    <Show when={!isLost() && film()} fallback={<DrawnPreview {...props} />}>
      {(url) => (
        <video
          src={url()}
          autoplay
          muted
          loop
          playsinline
          disablepictureinpicture
          class={cn("absolute inset-0 size-full object-cover", !isShown() && "opacity-0", props.class)}
          onPlaying={() => setShown(true)}
          onError={() => setLost(true)}
        />
      )}
    </Show>
  );
}

/** What draws it is loaded with the first one: lists of templates do without. */
function DrawnPreview(props: { template: string; width?: number; class?: string }) {
  const [isShown, setShown] = createSignal(false);
  const self = {};
  const width = props.width ?? 264;
  let canvas!: HTMLCanvasElement;
  let frame = 0;
  let timer: ReturnType<typeof setTimeout>;
  let isGone = false;
  let release = () => {};

  async function begin() {
    // The first one takes a while to load, which would stop the page under somebody's hand.
    if (isScrolling()) return void (timer = setTimeout(begin, REST_MS));
    const { openMoving } = await import("@templates/catalogue/previews");
    if (isGone) return;
    const preview = await openMoving(props.template).catch(() => null);
    if (!preview) return;
    if (isGone) return preview.release();
    release = preview.release;
    const context = canvas.getContext("2d")!;
    // Where most pictures were taken.
    const start = preview.loopSec * 0.45;
    await preview.prepare(start);
    if (isGone) return;
    let seconds = start;
    let before = performance.now();
    let rest = 0;
    frame = requestAnimationFrame(function next() {
      frame = requestAnimationFrame(next);
      const now = performance.now();
      const isMine = asked.at(-1) === self && !isScrolling();
      if (!isMine) before = now;
      if (!isMine || now < rest) return;
      seconds += (now - before) / 1000;
      before = now;
      void preview.prepare(seconds);
      preview.draw(context, seconds);
      setShown(true);
      // What takes long to draw leaves most of the time to the rest of the page.
      rest = now + (performance.now() - now) * SHARE;
    });
  }

  asked.push(self);
  addEventListener("scroll", noteScroll, { capture: true, passive: true });
  timer = setTimeout(begin, REST_MS);
  onCleanup(() => {
    isGone = true;
    asked.splice(asked.indexOf(self), 1);
    if (!asked.length) removeEventListener("scroll", noteScroll, { capture: true });
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    release();
  });
  return (
    <canvas
      ref={canvas}
      width={width}
      height={Math.round((width * 4) / 3)}
      class={cn("absolute inset-0 size-full object-cover", !isShown() && "opacity-0", props.class)}
    />
  );
}
