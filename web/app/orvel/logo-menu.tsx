/*
 * Draws the logo as a button with a menu that leads to the other parts of the application. The
 * entries come from a fixed list of groups, less those whose feature is off. The button knows
 * nothing of routing and hands the chosen path to its caller; the second component here supplies
 * the application's own router for that.
 */
import { isFeatureOff } from "@ground/settings";
import { useNavigate } from "@solidjs/router";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "@ui/kit";
import { For, Show, useContext } from "solid-js";
import { ToolRailContext } from "../rail/tool-rail";
import { DesktopDownloadLink } from "../root/desktop-download";
import { openRouteOrRecorder } from "../root/recorder-route";

/**
 * Each inner list is one group, and a separator stands before every group but the first. An entry
 * without `feature` is always shown. With the recorder's feature off, the second group keeps
 * Studio and Stock.
 */
const GROUPS: readonly (readonly { label: string; path: string; feature?: string }[])[] = [
  [{ label: "Go to dashboard", path: "/" }],
  [
    { label: "Studio", path: "/projects" },
    { label: "Stock", path: "/stock" },
    { label: "Recorder", path: "/record", feature: "home.launcher-recorder" },
  ],
  [
    { label: "Help", path: "/?dashboard=help" },
    { label: "Account", path: "/?dashboard=account" },
  ],
];

/** The way to the rest of the application, where no rail shows it. */
export function LogoMenuButton(props: { onNavigate(path: string): void }) {
  // Outside a tool rail's provider there may be no context; the menu then shows, just as it does
  // while the rail is hidden.
  const rail = useContext(ToolRailContext);
  const leave = (path: string) => {
    // Takes the focus off whatever holds it before the path changes, so it doesn't stay on an
    // element of the page being left.
    (document.activeElement as HTMLElement | null)?.blur();
    props.onNavigate(path);
  };
  return (
    <Show when={!rail?.visible()}>
      <DropdownMenu placement="bottom-start">
        <DropdownMenuTrigger
          as={Button}
          variant="ghost"
          class="size-8 p-0 text-muted-foreground hover:text-foreground data-[expanded]:text-foreground max-md:size-11"
          aria-label="Open Velk menu"
        >
          <Icon name="velk-logo" class="size-6 p-0" />
        </DropdownMenuTrigger>
        <DropdownMenuContent class="w-48">
          <For each={GROUPS}>
            {(entries, at) => (
              <>
                <Show when={at() > 0}>
                  <DropdownMenuSeparator />
                </Show>
                <For each={entries.filter(({ feature }) => !feature || !isFeatureOff(feature))}>
                  {({ label, path }) => (
                    <DropdownMenuItem onSelect={() => leave(path)}>{label}</DropdownMenuItem>
                  )}
                </For>
              </>
            )}
          </For>
          <DesktopDownloadLink />
        </DropdownMenuContent>
      </DropdownMenu>
    </Show>
  );
}

/** The same inside the application's own pages. */
export function OrvelLogoMenu() {
  // Needs a router around it, unlike the button above. Paths go through `openRouteOrRecorder`
  // rather than straight to `navigate`, as the list also holds the recorder's.
  const navigate = useNavigate();
  return <LogoMenuButton onNavigate={(path) => void openRouteOrRecorder(path, navigate)} />;
}
