/*
 * Renders a small menu behind the logo, with a way to the dashboard, a help submenu and the
 * desktop download link. It keeps no state of its own: help and download come from shared
 * components, and only the dashboard entry is handled here, through the router.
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
import { HelpMenuItems } from "../report/help-menu";
import { DesktopDownloadLink } from "../root/desktop-download";

/** The way from a page of its own back to the rest of the application. */
export function AppMenu() {
  // Has to be called while the component is set up under the router, not inside the handler that
  // uses it.
  const navigate = useNavigate();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger as={Button} variant="ghost" class="gap-0 px-1" aria-label="Open Velk menu">
        <Icon name="velk-logo" class="size-5 p-0" />
        <Icon name="chevron-down" class="size-4 p-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        <DropdownMenuItem onSelect={() => navigate("/")}>Go to dashboard</DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>Help</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <HelpMenuItems />
          </DropdownMenuSubContent>
        </DropdownMenuSub>
        <DesktopDownloadLink />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
