/*
 * Draws the window's title bar with its tabs and turns clicks, keys, the wheel and drags into
 * calls on its props. The tabs come from the state it is given; a drop is the one thing shown
 * ahead of an answer, through an order kept here until onMove settles. Tabs are found by their
 * data-tab-id, which both the drag and the scrolling to the active tab rely on. The icon and the
 * button of the bar are exported for use elsewhere.
 */
import {
  type DesktopTabData,
  type DesktopTabKind,
  type DesktopTabsState,
  moveDesktopTabId,
  nextDesktopTabId,
  pinnedTabOf,
  stripTabsOf,
} from "@contracts/tabs";
import { AppInk, type AppKey, Icon, type IconName, isAppKey } from "@ui/icons";
import { Button, cn, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createEffect, createMemo, createSignal, For, type JSX, on, onCleanup, onMount } from "solid-js";
import { createTabStripDrag } from "./tab-strip-drag";

/** In pixels. */
export const TITLE_BAR_HEIGHT = 40;
/** Where the system draws the window's own buttons. */
const MAC_BUTTONS_INSET = 80;

export interface DesktopTabStripProps {
  state: DesktopTabsState | null;
  platform: string;
  homeDisabled: boolean;
  onHome: () => void;
  onCreate: () => void;
  onActivate: (id: number, focusTitlebar: boolean) => void;
  /**
   * Has to settle only when the move has been answered: until then the strip shows the order that
   * was dropped.
   */
  onMove: (id: number, index: number) => Promise<unknown>;
  onClose: (id: number) => void;
  /** What stands at the bar's end. */
  children?: JSX.Element;
}

/** Tabs that are scrolled out of sight fade away at that end. */
const fadeOut = ({ left, right }: { left: boolean; right: boolean }) =>
  left || right
    ? `linear-gradient(to right, ${left ? "transparent, black 24px" : "black"}, ${right ? "black calc(100% - 24px), transparent" : "black"})`
    : undefined;

/** The title bar: the way home, the open tabs and what belongs to the whole window. */
export function DesktopTabStrip(props: DesktopTabStripProps) {
  let list!: HTMLDivElement;
  const stripIds = createMemo(() => stripTabsOf(props.state).map(({ id }) => id));
  /** The order that a drop asked for, until the tab manager has answered. */
  const [wantedOrder, setWantedOrder] = createSignal<number[] | null>(null);
  // The wanted order holds as long as it names the same tabs as the state. If one is opened or
  // closed meanwhile, the state's own order shows at once, so no tab is missing or drawn after it
  // is gone.
  const ids = createMemo(() => {
    const wanted = wantedOrder();
    const own = stripIds();
    return wanted?.length === own.length && wanted.every((id) => own.includes(id)) ? wanted : own;
  });
  const isMac = () => props.platform === "darwin";
  const homeIsActive = () => pinnedTabOf(props.state)?.id === props.state?.activeId;

  const drag = createTabStripDrag({
    list: () => list,
    ids,
    async onDrop(id, index) {
      // Starts from the order in view, which may itself still be waiting for an answer.
      const order = moveDesktopTabId(ids(), id, index);
      // Dropped where it was: nothing to ask for.
      if (order.every((one, at) => one === ids()[at])) return;
      setWantedOrder(order);
      // A failed move ends like an answered one, and the strip falls back to the state's order.
      await props.onMove(id, index).catch(() => {});
      // Compared by identity, so the answer to an earlier drop doesn't discard the order of a
      // later one.
      if (wantedOrder() === order) setWantedOrder(null);
    },
    // The active tab isn't activated again after it was merely moved.
    onPicked: (id) => id !== props.state?.activeId && props.onActivate(id, false),
  });

  const [hidden, setHidden] = createSignal({ left: false, right: false });
  const measure = () => {
    // Content 900 wide in a strip of 600, scrolled by 100, leaves 200 hidden at the right.
    const rest = list.scrollWidth - list.clientWidth - list.scrollLeft;
    // A pixel of tolerance, because scroll positions can be fractions and would leave a fade at an
    // end that is reached.
    setHidden({ left: list.scrollLeft > 1, right: rest > 1 });
  };
  // On the dashboard no tab of the strip matches, and just the fading is measured.
  const showActive = () => {
    list
      .querySelector(`[data-tab-id="${props.state?.activeId}"]`)
      ?.scrollIntoView({ block: "nearest", inline: "nearest" });
    measure();
  };
  onMount(() => {
    // The observer also reports once when it begins to observe, which gives the first measurement.
    const sizes = new ResizeObserver(showActive);
    sizes.observe(list);
    onCleanup(() => sizes.disconnect());
  });
  // Waits for a microtask, so that a tab just added is in the document before it is looked for. A
  // changed order counts too, since it can carry the active tab out of sight.
  createEffect(on([() => props.state?.activeId, ids], () => queueMicrotask(showActive)));

  function onListKey(event: KeyboardEvent) {
    if (!props.state) return;
    const { activeId } = props.state;
    // Worked out from the active tab, not the focused one. The arrows go round: right of the last
    // tab comes the first.
    const targets: Record<string, number | undefined> = {
      ArrowLeft: nextDesktopTabId(ids(), activeId, -1),
      ArrowRight: nextDesktopTabId(ids(), activeId, 1),
      Home: ids()[0],
      End: ids().at(-1),
    };
    const target = targets[event.key];
    // Other keys, Enter and Space among them, keep their usual effect on the focused button.
    if (target === undefined) return;
    event.preventDefault();
    // Asks for the focus to stay in the title bar, so that the next arrow key lands here again.
    props.onActivate(target, true);
  }

  // The bar as a whole drags the window; whatever takes clicks has to opt out with no-drag, or the
  // system would treat a press on it as moving the window.
  return (
    <nav
      aria-label="App navigation"
      data-desktop-titlebar
      // Works beside an open dialog too, such as that of a running export.
      class="pointer-events-auto flex shrink-0 items-center gap-1 border-seam border-b bg-background pr-2 [app-region:drag]"
      style={{
        height: `${TITLE_BAR_HEIGHT}px`,
        "padding-left": `${isMac() && !props.state?.fullscreen ? MAC_BUTTONS_INSET : 8}px`,
      }}
      // The editor's keys rest while the title bar has the focus.
      onKeyDown={(event) => event.stopPropagation()}
      onKeyUp={(event) => event.stopPropagation()}
    >
      <TitlebarButton
        label="Go to dashboard"
        icon="home"
        pressed={homeIsActive()}
        active={homeIsActive()}
        disabled={props.homeDisabled}
        onClick={() => props.onHome()}
      />
      <span data-velk-titlebar-rule aria-hidden="true" class="mx-1 h-4 w-px shrink-0 bg-border" />
      <div
        ref={list}
        role="tablist"
        aria-label="Open app tabs"
        class="-my-1.5 flex min-w-0 gap-1 overflow-x-auto py-1.5 empty:hidden [app-region:no-drag] [scrollbar-width:none]"
        data-tab-overflow={
          [hidden().left && "left", hidden().right && "right"].filter(Boolean).join(" ") || undefined
        }
        style={{ "mask-image": fadeOut(hidden()) }}
        onScroll={measure}
        // A plain wheel turns one way only.
        onWheel={(event) => {
          // A sideways wheel or trackpad scrolls the strip by itself, so deltaY is added only when
          // deltaX is zero.
          if (!event.deltaX) list.scrollLeft += event.deltaY;
        }}
        onKeyDown={onListKey}
      >
        <For each={ids()}>{(id) => <Tab id={id} strip={props} drag={drag} />}</For>
      </div>
      <TitlebarButton
        label="New tab"
        shortcut={isMac() ? "⌘T" : "Ctrl T"}
        icon="plus-add"
        onClick={() => props.onCreate()}
      />
      <span class="flex-1" />
      <div class="flex shrink-0 items-center gap-1 whitespace-nowrap [app-region:no-drag]">
        {props.children}
      </div>
    </nav>
  );
}

function Tab(props: {
  id: number;
  strip: DesktopTabStripProps;
  drag: ReturnType<typeof createTabStripDrag>;
}) {
  // The strip creates this object once, so taking it out of the props loses no update; its methods
  // read the signals.
  const { drag } = props;
  const tab = createMemo<DesktopTabData | undefined>(
    // While it leaves, a tab keeps its last name.
    (last) => stripTabsOf(props.strip.state).find(({ id }) => id === props.id) ?? last,
  );
  const title = () => tab()?.title ?? "";
  const isActive = () => props.strip.state?.activeId === props.id;
  const isDragged = () => drag.dragging() === props.id;
  // The button's id is how the page finds it, to label the content and to give it the focus. Among
  // the tabs, Tab stops only at the active one, and the arrow keys reach the rest.
  return (
    <div
      data-tab-id={props.id}
      class={cn(
        "group relative flex h-7 w-44 shrink-0 items-center rounded-md text-muted-foreground hover:bg-muted",
        (isActive() || isDragged()) && "bg-input text-foreground hover:bg-input",
        isDragged() && "z-10 cursor-grabbing shadow-panel",
        drag.animating() && !isDragged() && "transition-transform duration-slide",
      )}
      style={{ transform: drag.offset(props.id) ? `translateX(${drag.offset(props.id)}px)` : undefined }}
      onPointerDown={(event) => drag.start(event, props.id)}
      onAuxClick={(event) => {
        // Auxclick comes for the right button too; 1 is the middle one.
        if (event.button !== 1) return;
        event.preventDefault();
        props.strip.onClose(props.id);
      }}
    >
      <button
        type="button"
        role="tab"
        id={`desktop-tab-${props.id}`}
        aria-controls="desktop-tab-content"
        aria-selected={isActive()}
        tabIndex={isActive() ? 0 : -1}
        class="flex h-full min-w-0 flex-1 items-center rounded-md pl-0.5 text-left"
        onClick={() => !drag.swallowClick() && props.strip.onActivate(props.id, true)}
      >
        <DesktopTabIcon kind={tab()?.kind ?? "home"} route={tab()?.route ?? "/"} />
        <span class="truncate" title={title()}>
          {title()}
        </span>
      </button>
      <Button
        data-tab-close
        variant="ghost"
        size="icon"
        aria-label={`Close ${title()} tab`}
        tabIndex={isActive() ? 0 : -1}
        disabled={tab()?.closing}
        class={cn(
          "mr-0.5 h-6 text-muted-foreground hover:text-foreground",
          !isActive() && "opacity-0 group-focus-within:opacity-100 group-hover:opacity-100",
        )}
        onClick={() => props.strip.onClose(props.id)}
      >
        <Icon name="close-remove-small" />
      </Button>
    </div>
  );
}

/**
 * Picks an app's sign when the kind names an app, and a plain icon otherwise.
 */
export function DesktopTabIcon(props: { kind: DesktopTabKind; route: string }) {
  const app = (): AppKey | null => {
    if (props.kind !== "production") return isAppKey(props.kind) ? props.kind : null;
    // A production tab goes by its query: "?mode=video" gives video, while another mode or no
    // query at all gives image.
    return new URLSearchParams(props.route.split("?")[1]).get("mode") === "video" ? "video" : "image";
  };
  return (
    <>
      {app() ? (
        <AppInk app={app() as AppKey} tinted fill />
      ) : (
        <Icon name={props.kind === "home" ? "home" : "user"} />
      )}
    </>
  );
}

/**
 * A square icon button whose label serves both as its accessible name and as the tooltip. Where
 * pressed is left out, the button isn't announced as a toggle.
 */
export function TitlebarButton(props: {
  label: string;
  icon: IconName;
  shortcut?: string;
  pressed?: boolean;
  /** Looks selected. */
  active?: boolean;
  disabled?: boolean;
  onClick: () => void;
}) {
  return (
    <Tooltip openDelay={400} placement="bottom">
      <TooltipTrigger
        as={Button}
        variant={props.active ? "on" : "ghost"}
        size="icon-square"
        aria-label={props.label}
        aria-pressed={props.pressed}
        disabled={props.disabled}
        class={cn("[app-region:no-drag]", !props.active && "text-muted-foreground hover:text-foreground")}
        onClick={() => props.onClick()}
      >
        <Icon name={props.icon} />
      </TooltipTrigger>
      <TooltipContent shortcut={props.shortcut}>{props.label}</TooltipContent>
    </Tooltip>
  );
}
