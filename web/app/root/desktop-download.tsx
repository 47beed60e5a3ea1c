import { isDesktopApp } from "@engine/page";
import { APP_IDENTITY } from "@engine/settings";
import { DropdownMenuItem, DropdownMenuSeparator } from "@ui/kit";
import { Show } from "solid-js";
import { openOutside } from "./open-outside";

/** The end of every main menu in a browser. */
export function DesktopDownloadLink() {
  return (
    <Show when={!isDesktopApp() && APP_IDENTITY.downloadPage}>
      {(page) => (
        <>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => openOutside(page())}>Get desktop app (macOS)</DropdownMenuItem>
        </>
      )}
    </Show>
  );
}
