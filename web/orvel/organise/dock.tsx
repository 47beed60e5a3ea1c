/*
 * Shows the chat's place in the page, or a card in its stead, depending on what the desktop
 * application offers. For a docked chat the page draws an empty frame and posts its rectangle, so
 * that the chat can be laid over it. trackDockRect follows the visible rectangle and
 * trackDialogsOver follows overlapping dialogs; ChatDockFrame joins both into one message, with
 * null meaning that there is no place now. Both trackers register onMount and onCleanup, so they
 * have to be called while a component is being set up.
 */
import type { DockRect } from "@contracts/orvel-organise";
import { APP_IDENTITY } from "@ground/settings";
import { buttonVariants } from "@ui/kit";
import { createSignal, type JSX, onCleanup, onMount, Show } from "solid-js";
import { sharedInOrvel } from "../root/context";
import { hasChatActions, hasChatDock, organiseDesktopMode, postOrganiseOut } from "./desktop";

const CHATTING_KEY = "velk-orvel-chatting";

/** Whether the chat stands in the boards' place; also after the page was loaded again. */
export const useChatTab = sharedInOrvel(() => {
  // Any stored entry counts as on, whatever its text; switching off therefore removes the entry
  // instead of storing another value.
  const [isChatting, setChatting] = createSignal(sessionStorage.getItem(CHATTING_KEY) !== null);
  return [
    isChatting,
    (isOn: boolean) => {
      setChatting(isOn);
      if (isOn) sessionStorage.setItem(CHATTING_KEY, "");
      else sessionStorage.removeItem(CHATTING_KEY);
    },
  ] as const;
});

/** Tells where an element is seen in the window, as long as it is there, and then null. */
export function trackDockRect(element: () => HTMLElement, report: (rect: DockRect | null) => void): void {
  onMount(() => {
    const target = element();
    // The last report as text. It starts out unlike any rectangle, so the first measurement is
    // always reported, and later ones only when a rounded value has changed.
    let last = "";
    let frame = 0;
    function measure(): void {
      frame = 0;
      const { left, top, bottom, width } = target.getBoundingClientRect();
      const y = Math.max(0, top);
      // Clipped to the window's top and bottom: a top of -20 and a bottom of 80 give y 0 and
      // height 80. An element wholly outside is reported with height 0, not as null.
      const height = Math.max(0, Math.round(Math.min(innerHeight, bottom) - y));
      const rect = { x: Math.round(left), y: Math.round(y), width: Math.round(width), height };
      const text = JSON.stringify(rect);
      if (text === last) return;
      last = text;
      report(rect);
    }
    const measureSoon = () => {
      // Many events within one frame lead to a single measurement; measure sets frame back to 0,
      // which lets the next event ask again.
      frame ||= requestAnimationFrame(measure);
    };
    const observer = new ResizeObserver(measureSoon);
    observer.observe(target);
    // A change in the page's size can move the element without resizing it, which the first
    // observation wouldn't notice.
    observer.observe(document.documentElement);
    // Also where only a part of the page scrolls.
    const scrolling = { capture: true, passive: true };
    addEventListener("resize", measureSoon);
    // Scroll events of elements don't bubble, but on their way down they pass the document in the
    // capture phase. Removing the listener needs the same capture value, or it would stay.
    document.addEventListener("scroll", measureSoon, scrolling);
    measure();
    onCleanup(() => {
      observer.disconnect();
      removeEventListener("resize", measureSoon);
      document.removeEventListener("scroll", measureSoon, scrolling);
      // Cancelled before the null goes out, so that no pending measurement can report a rectangle
      // after it.
      cancelAnimationFrame(frame);
      report(null);
    });
  });
}

/** Tells whether a dialog of this page, or the shade around it, reaches into an element, as long as that is there. */
function trackDialogsOver(element: () => HTMLElement, report: (isCovered: boolean) => void): void {
  onMount(() => {
    let isCovered = false;
    let frame = 0;
    const look = () => {
      frame = 0;
      const place = element().getBoundingClientRect();
      const isNow = [...document.querySelectorAll("[role=dialog], [data-slot=overlay]")].some((dialog) => {
        const { left, right, top, bottom } = dialog.getBoundingClientRect();
        // Edges that merely touch don't count as reaching in: with a right edge at 210, a dialog
        // starting at 210 leaves the place free.
        return left < place.right && right > place.left && top < place.bottom && bottom > place.top;
      });
      // Reports changes alone. Uncovered is the starting point here and in ChatDockFrame, so the
      // two agree before the first report.
      if (isNow !== isCovered) report((isCovered = isNow));
    };
    const lookSoon = () => {
      frame ||= requestAnimationFrame(look);
    };
    const observer = new MutationObserver(lookSoon);
    observer.observe(document.body, { childList: true, subtree: true });
    addEventListener("resize", lookSoon);
    onCleanup(() => {
      observer.disconnect();
      removeEventListener("resize", lookSoon);
      cancelAnimationFrame(frame);
    });
  });
}

/** The chat lies over it, and over whatever this page shows there: it makes room for dialogs. */
function ChatDockFrame() {
  let frame!: HTMLDivElement;
  let place: DockRect | null = null;
  let isCovered = false;
  // Uses the latest of both trackers. The rectangle is remembered while a dialog covers the frame,
  // and can be told again without measuring once the dialog has gone.
  const tell = () => postOrganiseOut({ kind: "dock", rect: isCovered ? null : place });
  trackDockRect(
    () => frame,
    (rect) => {
      place = rect;
      tell();
    },
  );
  trackDialogsOver(
    () => frame,
    (isNow) => {
      isCovered = isNow;
      tell();
    },
  );
  return (
    <div ref={frame} class="profile-chat-dock h-full">
      <p role="status" class="sr-only">
        Opening chat…
      </p>
    </div>
  );
}

/** Where the chat's own buttons have their place. */
export function ChatDockActions() {
  let place!: HTMLDivElement;
  return (
    <Show when={hasChatActions()}>
      {(_) => {
        // Set up inside the shown content, so that tracking ends with it and the chat is then told
        // null for its buttons.
        trackDockRect(
          () => place,
          (rect) => postOrganiseOut({ kind: "dock-actions", rect }),
        );
        return <div ref={place} aria-hidden="true" class="profile-chat-actions h-7 w-24" />;
      }}
    </Show>
  );
}

const ChatCard = (props: { title: string; children: JSX.Element; action?: JSX.Element }) => (
  <section class="m-3 flex flex-col items-start gap-2 rounded-lg bg-muted p-3 text-sm">
    <h3 class="font-medium">{props.title}</h3>
    <p class="text-muted-foreground text-xs leading-4">{props.children}</p>
    {props.action}
  </section>
);

function FloatingChat() {
  // There is no frame to report here, so the page asks for the chat to be opened once the card is
  // mounted.
  onMount(() => postOrganiseOut({ kind: "open" }));
  return (
    <ChatCard title="The chat is open on the right">
      Update the Velk app to have it here in the panel.
    </ChatCard>
  );
}

/** The person's chat with their assistant about their boards, or how to get it. */
export function OrganiseChatDock() {
  // The order matters: a docked chat also has the mode "mac", so the card for a floating one must
  // come second. The flags aren't signals, so the choice is made once, when the component is
  // created.
  if (hasChatDock()) return <ChatDockFrame />;
  const mode = organiseDesktopMode();
  if (mode === "mac") return <FloatingChat />;
  if (mode === "update") {
    return (
      <ChatCard title="Update the Velk app">
        This version of the app can’t chat with your AI. Update Velk, then open Chat again.
      </ChatCard>
    );
  }
  return (
    <ChatCard
      title="Chat with your own AI in the desktop application"
      action={
        <Show when={APP_IDENTITY.downloadPage}>
          {(page) => (
            <a href={page()} target="_blank" rel="noopener noreferrer" class={buttonVariants()}>
              Get desktop app
            </a>
          )}
        </Show>
      }
    >
      Your own Claude or ChatGPT can make boards, sort your saves into them, rename, reorder or delete them.
      You can undo any change.
    </ChatCard>
  );
}
