/*
 * Wraps a page in a frame and, when the conditions for it hold, puts a narrow bar of tools at its
 * left. `ToolRailShell` works out the tools, the active one and the visibility from settings,
 * account and address, and shares the visibility through a context. The rail hands the element
 * around its logo back up through the same shell, and `RailMenuSlot` moves a page's own menu into
 * it. A plain press on a link is routed within the application; other presses keep their usual
 * effect.
 */
import { APP_IDENTITY, isFeatureOff } from "@ground/settings";
import { A, useLocation, useNavigate } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { AppInk, type AppKey, Icon } from "@ui/icons";
import { cn, Separator, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import {
  createContext,
  createMemo,
  createSignal,
  For,
  type JSX,
  onCleanup,
  type ParentProps,
  Show,
  useContext,
} from "solid-js";
import { Portal } from "solid-js/web";
import { AccountMenu } from "../account/account-menu";
import { Bell } from "../notifications/bell";
import { isPhoneBrowser } from "../root/device";
import { useOrvelOptIn } from "../root/orvel-opt-in";
import { PageFrame } from "../root/page-frame";
import { openRouteOrRecorder } from "../root/recorder-route";
import { type AppLauncher, dashboardLaunchers } from "./launchers";

/** In the rail's order: what makes films, then what they are made from. */
const TOOL_RAIL_TOOLS: Record<AppKey, "maker" | "source"> = {
  ...{ studio: "maker", image: "maker", video: "maker", recorder: "maker" },
  ...{ orvel: "source", library: "source", stock: "source" },
};
/**
 * Compared as whole paths, so `/projects/team` needs its own entry, and a deeper path such as
 * `/projects/team/x` doesn't count as the studio.
 */
const STUDIO_PATHS = ["/projects", "/projects/team", "/studio", "/templates"];
const TOOLTIP_DELAY_MS = 300;

/** The tool that a page belongs to; the dashboard belongs to none. */
export function activeRailTool(path: string, query: URLSearchParams): AppKey | null {
  // The cases up to the last one don't ask the settings: a studio path belongs to the studio even
  // when its launcher is turned off.
  if (STUDIO_PATHS.includes(path)) return "studio";
  // Image and video share this path, and the lookup at the end ignores the query, so it would find
  // the same tool for both. A missing or unknown mode counts as image.
  if (path === "/production") return query.get("mode") === "video" ? "video" : "image";
  // Takes `/orvel`, `/orvel/x` and `/orvel-entry`, but not `/orvels`.
  if (/^\/orvel(-entry)?(\/|$)/.test(path)) return "orvel";
  // Only launchers that are turned on are searched, so the page of one that is off gives null, and
  // no rail stands there.
  return dashboardLaunchers().find(({ link }) => link.split("?")[0] === path)?.id ?? null;
}

interface ToolRailState {
  /**
   * Other parts that repeat what the rail offers, such as `AppMenu`, go by this to step aside.
   */
  visible(): boolean;
  /** Where a page's own menu stands in the mark's place. */
  logoMount(): HTMLElement | null;
}

/** The rail around a page; none in the desktop application. */
export const ToolRailContext = createContext<ToolRailState>();

/** In a browser, the page with the way to the other tools at its left. */
export function ToolRailShell(props: ParentProps) {
  const auth = useAuth();
  const location = useLocation();
  const orvel = useOrvelOptIn();
  const [logoMount, setLogoMount] = createSignal<HTMLElement | null>(null);
  const tools = createMemo(() => {
    const launchers = dashboardLaunchers(orvel);
    // The keys of the table set the order, not the launcher list: stock comes last here although
    // it stands before the library there. A tool without a launcher gives an empty array, which
    // `flatMap` drops.
    return Object.keys(TOOL_RAIL_TOOLS).flatMap((tool) => launchers.find(({ id }) => id === tool) ?? []);
  });
  const isHome = () => location.pathname === "/";
  const active = createMemo(() => activeRailTool(location.pathname, new URLSearchParams(location.search)));
  // One tool alone makes no rail, since there would be nothing to switch to. Away from the
  // dashboard, the page also has to belong to a tool.
  const visible = createMemo(
    () =>
      !isFeatureOff("web.tool-rail") &&
      tools().length > 1 &&
      !!auth.user() &&
      !auth.headless() &&
      !isPhoneBrowser() &&
      (isHome() || active() !== null),
  );
  // The context carries the accessors themselves, not their values, so whoever reads them follows
  // later changes.
  return (
    <ToolRailContext.Provider value={{ visible, logoMount }}>
      <div class="flex h-screen" data-velk-navigation={visible() ? "" : undefined}>
        <Show when={visible()}>
          <ToolRail tools={tools()} active={active()} isHome={isHome()} onLogoMount={setLogoMount} />
        </Show>
        <PageFrame class="h-full min-w-0 flex-1">{props.children}</PageFrame>
      </div>
    </ToolRailContext.Provider>
  );
}

function ToolRail(props: {
  tools: AppLauncher[];
  active: AppKey | null;
  isHome: boolean;
  onLogoMount: (place: HTMLElement | null) => void;
}) {
  const navigate = useNavigate();
  // Solid doesn't call a ref again when its element goes. Without this, `RailMenuSlot` would keep
  // a removed element as its mount, and the menu would be out of sight.
  onCleanup(() => props.onLogoMount(null));
  /** Other presses are the browser's, such as those that open a tab. */
  function follow(event: MouseEvent, link: string, isThere = false) {
    if (event.button !== 0 || event.metaKey || event.ctrlKey || event.shiftKey || event.altKey) return;
    // Stops the browser from loading the link's address, also for the active tool, where the press
    // then does nothing.
    event.preventDefault();
    // Whoever is in a tool stays where they are in it.
    if (!isThere) void openRouteOrRecorder(link, navigate);
  }
  return (
    <nav
      aria-label="Tools"
      class="flex w-12 shrink-0 flex-col items-center gap-1 border-seam border-r bg-background py-2"
      // The editor's keys rest while the rail has the focus.
      onKeyDown={(event) => event.stopPropagation()}
      onKeyUp={(event) => event.stopPropagation()}
    >
      <div ref={props.onLogoMount} class="group grid h-8 w-full place-items-center">
        <Show
          when={!props.isHome}
          fallback={<Icon name="velk-logo" title={APP_IDENTITY.name} class="size-5 p-0" />}
        >
          <A
            href="/"
            aria-label={`${APP_IDENTITY.name} — go to the dashboard`}
            class="grid size-8 place-items-center rounded-md hover:bg-accent group-has-[.velk-relocated-menu]:hidden"
            onClick={(event) => follow(event, "/")}
          >
            <Icon name="velk-logo" class="size-5 p-0" />
          </A>
        </Show>
      </div>
      <Separator class="my-1 w-5" />
      <For each={props.tools}>
        {(tool, at) => (
          <>
            <Show when={at() > 0 && isFirstSource(props.tools, at())}>
              <Separator class="my-1 w-5" />
            </Show>
            <RailTool
              tool={tool}
              isActive={tool.id === props.active}
              onClick={(event) => follow(event, tool.link, tool.id === props.active)}
            />
          </>
        )}
      </For>
      <span class="flex-1" />
      <Bell placement="right-end" />
      <AccountMenu placement="right-end" />
    </nav>
  );
}

const isSource = (id: AppKey) => TOOL_RAIL_TOOLS[id] === "source";
/**
 * Looks at the entry before, so `at` must be at least 1, which the caller checks. With studio,
 * image, library and stock only index 2 gives true, so one line parts the two groups; a list of
 * sources alone gets none.
 */
const isFirstSource = (tools: AppLauncher[], at: number) =>
  isSource(tools[at]!.id) && !isSource(tools[at - 1]!.id);

/**
 * It is a real link with an `href`, so opening it in a new tab works; `follow` takes over just the
 * plain press.
 */
function RailTool(props: { tool: AppLauncher; isActive: boolean; onClick: (event: MouseEvent) => void }) {
  return (
    <Tooltip placement="right" openDelay={TOOLTIP_DELAY_MS}>
      <TooltipTrigger
        as="a"
        href={props.tool.link}
        aria-label={props.tool.name}
        aria-current={props.isActive ? "page" : undefined}
        class={cn(
          "grid size-8 place-items-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground",
          props.isActive && "bg-muted hover:bg-muted",
        )}
        onClick={props.onClick}
      >
        <AppInk app={props.tool.id} fill={props.isActive} tinted={props.isActive} />
      </TooltipTrigger>
      <TooltipContent>{props.tool.name}</TooltipContent>
    </Tooltip>
  );
}

/** A page's own menu: in the rail in the mark's place, else where it is written. */
export function RailMenuSlot(props: { children: JSX.Element }) {
  const rail = useContext(ToolRailContext);
  // While the rail is visible but its logo place isn't there yet, nothing is shown. The class on
  // the portal's box is what hides the logo link, through the `group-has` rule in the rail.
  return (
    <Show when={rail?.visible()} fallback={props.children}>
      <Show when={rail?.logoMount()}>
        {(place) => (
          <Portal mount={place()} ref={(box: HTMLElement) => box.classList.add("velk-relocated-menu")}>
            {props.children}
          </Portal>
        )}
      </Show>
    </Show>
  );
}
