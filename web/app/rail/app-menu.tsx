/*
 * Offers the dashboard, help, account and desktop download from a small logo button on pages
 * without a visible tool rail. `AppMenu` decides by the rail's context whether to show it, and
 * `Menu` holds the entries and their navigation.
 */
import { useNavigate } from "@solidjs/router";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "@ui/kit";
import { Show, useContext } from "solid-js";
import { AccountMenuItem } from "../account/menu-item";
import { HelpMenuItems } from "../report/help-menu";
import { useAccountView } from "../root/account-view";
import { DesktopDownloadLink } from "../root/desktop-download";
import { ToolRailContext } from "./tool-rail";

/** The way from a page of its own to the rest of the application, where no rail leads there. */
export function AppMenu() {
  // The context has no default value, so outside a `ToolRailShell` this is undefined. That counts
  // as no rail, and the menu shows.
  const rail = useContext(ToolRailContext);
  return (
    // The title beside it keeps its distance from the edge.
    <Show when={!rail?.visible()} fallback={<span />}>
      <Menu />
    </Show>
  );
}

/**
 * Being a component of its own, it runs its hooks only when the menu is really shown, not while
 * the rail takes its place.
 */
function Menu() {
  const navigate = useNavigate();
  const { show } = useAccountView();
  return (
    <DropdownMenu placement="bottom-start">
      <DropdownMenuTrigger as={Button} variant="ghost" class="gap-0 px-1" aria-label="Open Velk menu">
        <Icon name="velk-logo" class="size-5 p-0" />
        <Icon name="chevron-down" class="size-4 p-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="w-47">
        <DropdownMenuItem onSelect={() => navigate("/")}>Go to dashboard</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Help</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <HelpMenuItems onKeys={() => show("help")} />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <AccountMenuItem />
        <DesktopDownloadLink />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
