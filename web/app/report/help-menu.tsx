/*
 * Lists the entries of a help menu: news, keys, problem report and support. Links go through
 * openOutside, reporting sets the shared flag, and the keys entry is left to the caller's onKeys.
 */
import { APP_IDENTITY } from "@ground/settings";
import { openOutside } from "@ui/controls";
import { DropdownMenuItem, DropdownMenuSeparator } from "@ui/kit";
import { Show } from "solid-js";
import { setReportOpen } from "./report-flag";

/** What every "Help" menu holds. Links that this build has no address for are left out. */
export function HelpMenuItems(props: { onKeys: () => void }) {
  // Show hands its value on as an accessor, hence page() and address(). The separator goes with
  // the news entry, so none is left at the top without it.
  return (
    <>
      <Show when={APP_IDENTITY.updatesPage}>
        {(page) => (
          <>
            <DropdownMenuItem onSelect={() => openOutside(page())}>What’s new</DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
      </Show>
      <DropdownMenuItem onSelect={props.onKeys}>Keys in a project</DropdownMenuItem>
      <DropdownMenuItem onSelect={() => setReportOpen(true)}>Report a problem…</DropdownMenuItem>
      <Show when={APP_IDENTITY.supportAddress}>
        {(address) => (
          <DropdownMenuItem onSelect={() => openOutside(`mailto:${address()}`)}>
            Contact support
          </DropdownMenuItem>
        )}
      </Show>
    </>
  );
}
