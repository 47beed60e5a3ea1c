import { createEffect, createSignal, type JSX, on, onCleanup, onMount, Show } from "solid-js";
import { PHONE_WIDTH } from "../pictures/masonry";
import { useOrvel } from "../root/context";

const PHONE_BAR_SCROLL_STEP = 8;
const PHONE_BAR_HIDE_OFFSET = 56;

/**
 * Scrolling back shows the bar, going on hides it. Where a page begins with something to press, such as the way back, the
 * bar leaves that free.
 */
function nextPhoneTopBarShown(
  isShown: boolean,
  before: number,
  now: number,
  isFreeAtStart: boolean,
): boolean {
  if (isFreeAtStart && now <= PHONE_BAR_HIDE_OFFSET) return false;
  if (now - before <= -PHONE_BAR_SCROLL_STEP) return true;
  return now - before >= PHONE_BAR_SCROLL_STEP && now > PHONE_BAR_HIDE_OFFSET ? false : isShown;
}

/** The way out of Orvel on a phone, for whoever scrolls back. */
export function OrvelPhoneTopBar(props: { host(): HTMLElement; children: JSX.Element }) {
  const phone = matchMedia(`(max-width: ${PHONE_WIDTH}px)`);
  const [isPhone, setPhone] = createSignal(phone.matches);
  const [isShown, setShown] = createSignal(false);
  const offsets = new WeakMap<Element, number>();
  // It would lie over the beginning of the next view.
  const { place, routes } = useOrvel();
  createEffect(on(place.url, () => setShown(false), { defer: true }));
  /** The wall begins with pictures, of which one is as good as the next. */
  const isWall = () => place.url().pathname.replace(/\/$/, "") === routes.home();
  onMount(() => {
    const listeners = new AbortController();
    const { signal } = listeners;
    phone.addEventListener(
      "change",
      () => {
        setPhone(phone.matches);
        if (!phone.matches) setShown(false);
      },
      { signal },
    );
    props.host().addEventListener(
      "scroll",
      ({ target }) => {
        const scrolled = target instanceof Element ? target : document.scrollingElement!;
        const before = offsets.get(scrolled);
        const now = scrolled.scrollTop;
        if (before !== undefined) setShown((shown) => nextPhoneTopBarShown(shown, before, now, !isWall()));
        if (before === undefined || Math.abs(now - before) >= PHONE_BAR_SCROLL_STEP)
          offsets.set(scrolled, now);
      },
      { capture: true, passive: true, signal },
    );
    onCleanup(() => listeners.abort());
  });
  return (
    <Show when={isPhone()}>
      <div
        data-orvel-phone-top-bar={isShown() ? "shown" : "hidden"}
        inert={!isShown()}
        class="fixed inset-x-0 top-0 z-30 bg-background/80 pt-[env(safe-area-inset-top)] backdrop-blur-md transition-transform duration-200 ease-out motion-reduce:transition-none data-[orvel-phone-top-bar=hidden]:-translate-y-full"
      >
        <div class="flex h-12 items-center gap-2 px-3 font-medium text-base">
          {props.children}
          Orvel
        </div>
      </div>
    </Show>
  );
}
