import {
  type Accessor,
  type ComponentProps,
  createContext,
  createEffect,
  createSignal,
  createUniqueId,
  type JSX,
  on,
  onCleanup,
  onMount,
  Show,
  splitProps,
  useContext,
} from "solid-js";
import { cn } from "../icons/classes";
import { Separator } from "../kit/display";
import { rememberFocus } from "../kit/focus";
import { clampTo } from "./arithmetic";
import { closeFloatingPanel, registerFloatingPanel } from "./floating-registry";
import { usePointerFollower } from "./pointer-drag";

const MARGIN = 8;
const DEFAULT_WIDTH = 264;
const DEFAULT_OFFSET = 8;
const HEADER = '[data-slot="floating-inspector-header"]';
const NOT_A_HANDLE = 'button, a, input, select, textarea, [role="button"], [data-no-drag="true"]';

type Enclosing = { titleId: string; top: Accessor<number>; setHandle: (handle: HTMLElement) => () => void };
const EnclosingPanel = createContext<Enclosing>();

/** The farthest place that keeps `size` inside the window; what is larger than the window keeps its start. */
const inside = (at: number, size: number, room: number) =>
  clampTo(at, MARGIN, Math.max(MARGIN, room - size - MARGIN));
const numberOr = (value: unknown, otherwise: number) => Math.max(0, Number(value) || otherwise);

export type FloatingPanelProps = Omit<ComponentProps<"div">, "children"> & {
  /** The panel opens at the height of this element, to the left of it and of what it stands in. */
  anchorRef: HTMLElement | undefined | (() => HTMLElement | undefined);
  width?: number;
  offset?: number;
  /** What the panel stands above, as far as the window has room, so that it stays in sight. */
  above?: () => Element | null | undefined;
  open?: boolean | (() => boolean);
  children?: JSX.Element;
};

/** A panel beside the inspector that can be dragged by its header. Opening one closes those it doesn't stand in. */
export function FloatingPanel(props: FloatingPanelProps) {
  const open = () => (typeof props.open === "function" ? props.open() : (props.open ?? true));
  return (
    <Show when={open()}>
      <OpenPanel {...props} />
    </Show>
  );
}

function OpenPanel(props: FloatingPanelProps) {
  const [own, rest] = splitProps(props, [
    "anchorRef",
    "width",
    "offset",
    "above",
    "open",
    "children",
    "class",
    "style",
    "ref",
  ]);
  const enclosing = useContext(EnclosingPanel);
  const [place, setPlace] = createSignal({ left: MARGIN, top: MARGIN });
  const anchor = () => (typeof own.anchorRef === "function" ? own.anchorRef() : own.anchorRef);
  const width = () => numberOr(own.width, DEFAULT_WIDTH);
  const offset = () => numberOr(own.offset, DEFAULT_OFFSET);
  let panel!: HTMLDivElement;
  let handle: HTMLElement | undefined;
  const pointer = usePointerFollower();
  let isDragged = false;
  const titleId = createUniqueId();
  const giveFocusBack = rememberFocus();

  const moveTo = (left: number, top: number) =>
    setPlace({
      left: inside(left, panel.offsetWidth, window.innerWidth),
      top: inside(top, panel.offsetHeight, window.innerHeight),
    });

  const placeBesideAnchor = () => {
    const box = anchor()?.getBoundingClientRect();
    if (!box || !panel.isConnected) return;
    /** The inspector or the panel that the anchor stands in stays whole. */
    const beside = anchor()?.closest('aside, [role="dialog"]')?.getBoundingClientRect().left ?? box.left;
    const floor = own.above?.()?.getBoundingClientRect().top ?? Number.POSITIVE_INFINITY;
    const top = Math.min(enclosing?.top() ?? box.top, floor - panel.offsetHeight - offset());
    setPlace({
      left: inside(beside - width() - offset(), width(), window.innerWidth),
      top: inside(top, panel.offsetHeight, window.innerHeight),
    });
  };

  const onHandlePress = (press: PointerEvent) => {
    if (press.button !== 0 || pointer.isFollowing() || (press.target as Element).closest(NOT_A_HANDLE))
      return;
    const box = panel.getBoundingClientRect();
    const grab = { x: press.clientX - box.left, y: press.clientY - box.top };
    press.preventDefault();
    pointer.follow(press, {
      onMove({ clientX, clientY }) {
        isDragged = true;
        moveTo(clientX - grab.x, clientY - grab.y);
      },
    });
  };

  const setHandle = (element: HTMLElement) => {
    handle?.removeEventListener("pointerdown", onHandlePress);
    handle = element;
    element.addEventListener("pointerdown", onHandlePress);
    return () => {
      element.removeEventListener("pointerdown", onHandlePress);
      if (handle === element) handle = undefined;
    };
  };

  onMount(() => {
    const unregister = registerFloatingPanel(panel, anchor);
    if (!handle) {
      const header = panel.querySelector<HTMLElement>(HEADER);
      if (header) setHandle(header);
    }
    const keepInside = () => moveTo(place().left, place().top);
    /** The inspector goes with the window's edge, and the panel with it unless somebody has put it elsewhere. */
    const followWindow = () => (isDragged || !anchor()?.isConnected ? keepInside() : placeBesideAnchor());
    window.addEventListener("resize", followWindow);
    // So that Escape closes it. Words that are being written go on.
    const focused = document.activeElement;
    if (!focused || focused === document.body || focused instanceof HTMLButtonElement) {
      panel.focus({ preventScroll: true });
    }
    const sizes = typeof ResizeObserver === "undefined" ? null : new ResizeObserver(keepInside);
    sizes?.observe(panel);
    onCleanup(() => {
      unregister();
      window.removeEventListener("resize", followWindow);
      sizes?.disconnect();
      queueMicrotask(giveFocusBack);
      handle?.removeEventListener("pointerdown", onHandlePress);
    });
  });
  createEffect(on([anchor, width, offset], () => queueMicrotask(placeBesideAnchor)));

  return (
    <EnclosingPanel.Provider value={{ titleId, top: () => place().top, setHandle }}>
      <div
        {...rest}
        ref={(element) => {
          panel = element;
          if (typeof own.ref === "function") (own.ref as (element: HTMLDivElement) => void)(element);
        }}
        role="dialog"
        tabIndex={-1}
        aria-labelledby={titleId}
        data-slot="floating-inspector"
        class={cn(
          "fixed z-50 flex outline-none max-h-[calc(100vh-16px)] flex-col overflow-hidden rounded-xl border border-border bg-background text-foreground shadow-panel",
          own.class,
        )}
        style={{
          ...(typeof own.style === "object" ? own.style : {}),
          left: `${place().left}px`,
          top: `${place().top}px`,
          width: `${width()}px`,
        }}
        onKeyDown={(event) => {
          // Menus opened in here report their keys too, though they stand elsewhere in the page.
          if (event.key !== "Escape" || event.defaultPrevented || !panel.contains(event.target)) return;
          event.stopPropagation();
          closeFloatingPanel(panel);
        }}
        onFocusOut={(event) => {
          if (event.relatedTarget || !panel.contains(event.target)) return;
          // A field left with Enter: the next Escape is still for the panel, not for what is selected.
          queueMicrotask(() => {
            if (panel.isConnected && document.activeElement === document.body) {
              panel.focus({ preventScroll: true });
            }
          });
        }}
      >
        {own.children}
      </div>
    </EnclosingPanel.Provider>
  );
}

/** Holds the title and a button named "Close…"; the panel is dragged by it. */
export function FloatingPanelHeader(props: ComponentProps<"div">) {
  const enclosing = useContext(EnclosingPanel);
  let header!: HTMLDivElement;
  onMount(() => {
    const release = enclosing?.setHandle(header);
    if (release) onCleanup(release);
  });
  return (
    <div
      {...props}
      ref={header}
      data-slot="floating-inspector-header"
      class={cn("flex h-11 shrink-0 cursor-grab items-center pr-2 pl-3 font-medium text-base", props.class)}
    />
  );
}

export function FloatingPanelTitle(props: ComponentProps<"div">) {
  const enclosing = useContext(EnclosingPanel);
  return (
    <div
      id={enclosing?.titleId}
      {...props}
      data-slot="floating-inspector-title"
      class={cn("min-w-0 flex-1 truncate", props.class)}
    />
  );
}

export function FloatingPanelContent(props: ComponentProps<"div">) {
  return (
    <div
      {...props}
      data-slot="floating-inspector-content"
      class={cn("flex min-h-0 flex-col gap-2 overflow-y-auto p-3", props.class)}
    />
  );
}

export const FloatingPanelSeparator = (props: { class?: string }) => (
  <Separator class={cn("mx-2 w-auto", props.class)} />
);
