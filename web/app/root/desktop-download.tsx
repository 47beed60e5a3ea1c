/*
 * Ends a menu with a separator and a link to the download page, and renders nothing in the desktop
 * app or when no such page is set.
 */
import { isDesktopApp } from "@ground/page";
import { APP_IDENTITY } from "@ground/settings";
import { openOutside } from "@ui/controls";
import { DropdownMenuItem, DropdownMenuSeparator } from "@ui/kit";
import { Show } from "solid-js";

/** The end of every main menu in a browser. */
export function DesktopDownloadLink() {
  return (
    <Show when={!isDesktopApp() && APP_IDENTITY.downloadPage}>
      {(page) => (
        <>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => openOutside(page())}>Get desktop app</DropdownMenuItem>
        </>
      )}
    </Show>
  );
}
