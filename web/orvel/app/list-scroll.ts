import { batch, createSignal, onCleanup } from "solid-js";
import { createScrollMotion } from "../media/prewarm";

/** The one element in which the lists of Orvel scroll. */
export function createListScroll(isHidden: () => boolean, onScroll: () => void) {
  const [top, setTop] = createSignal(0);
  const [size, setSize] = createSignal({ width: 0, height: 0 });
  /** Where the list is to be once it is long enough. */
  const [target, setTarget] = createSignal<number | null>(null);
  const { motion, sample, stop } = createScrollMotion();
  let element!: HTMLDivElement;
  let frame = 0;

  const read = () => {
    frame = 0;
    if (isHidden()) return;
    // Read once: after the first change it would have the whole wall laid out anew.
    const offset = element.scrollTop;
    batch(() => {
      sample(offset, size().height);
      setTop(offset);
    });
    onScroll();
  };
  onCleanup(() => {
    cancelAnimationFrame(frame);
    stop();
  });

  return {
    top,
    size,
    target,
    motion,
    ref(list: HTMLDivElement): void {
      element = list;
      const observer = new ResizeObserver(() => {
        const { clientWidth: width, clientHeight: height } = list;
        // A hidden list keeps its layout.
        if (width > 0)
          setSize((now) => (now.width === width && now.height === height ? now : { width, height }));
      });
      observer.observe(list);
      onCleanup(() => observer.disconnect());
      list.addEventListener("scroll", () => (frame ||= requestAnimationFrame(read)), { passive: true });
    },
    /** Takes the offset as it is now, before something covers the list. */
    settle(): void {
      cancelAnimationFrame(frame);
      frame = 0;
      if (!isHidden()) setTop(element.scrollTop);
    },
    restore: (offset: number) => void setTarget(Math.max(0, offset)),
    /** Goes to the target. */
    arrive(): void {
      const offset = target();
      if (offset === null) return;
      element.scrollTop = offset;
      setTop(element.scrollTop);
      setTarget(null);
    },
    /** Gives the keyboard back to a picture that was left. */
    focusTile(id: string | null): void {
      if (!id) return;
      requestAnimationFrame(() =>
        element
          .querySelector<HTMLElement>(`[data-media-id="${CSS.escape(id)}"] button`)
          ?.focus({ preventScroll: true }),
      );
    },
  };
}
export type ListScroll = ReturnType<typeof createListScroll>;
