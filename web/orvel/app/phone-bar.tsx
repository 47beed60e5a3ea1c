/*
 * Draws the bar of a narrow screen from the tables of views and phone actions, with the grid's
 * link in front, and hides it while a picture is open.
 */
import { Icon, type IconName } from "@ui/icons";
import { For } from "solid-js";
import { useOrvel } from "../root/context";
import type { ViewAddress } from "../root/place";
import { ViewLink } from "../root/view-link";
import { PHONE_BAR_ACTIONS, VIEWS_IN_BARS } from "./parts";

/**
 * Given to links and actions alike, so that all stand in cells of one size.
 */
const itemClass =
  "grid h-11 w-12 place-items-center rounded-xl max-[360px]:w-11 text-muted-foreground aria-[current=page]:bg-input-fill aria-[current=page]:text-foreground";

/** Where a thumb reaches it: the views, and what can be done anywhere in Orvel. */
export function MobileCommandBar() {
  const { place, viewport } = useOrvel();
  // Null stands for the grid, which has no entry among the views.
  const MobileCommandLink = (item: { view: ViewAddress | null; label: string; icon: IconName }) => (
    <ViewLink view={item.view} label={item.label} class={itemClass}>
      <Icon name={item.icon} class="size-6 p-0" />
    </ViewLink>
  );
  // For a width of 400 the right edge stands at 200px, and the shift by half the bar's own width
  // centres it there.
  return (
    <nav
      aria-label="Orvel"
      hidden={!!place.mediaId()}
      // Beside Orvel stands the rest of the application.
      style={{ right: `${viewport().width / 2}px` }}
      class="fixed bottom-[calc(16px+env(safe-area-inset-bottom))] z-20 flex translate-x-1/2 items-center rounded-[16px] border border-border bg-background p-1 shadow-panel min-[821px]:hidden [&[hidden]]:hidden"
    >
      <MobileCommandLink view={null} label="Grid" icon="view.grid" />
      <For each={VIEWS_IN_BARS}>{(item) => <MobileCommandLink {...item} />}</For>
      <For each={PHONE_BAR_ACTIONS}>{(Action) => <Action class={itemClass} />}</For>
    </nav>
  );
}
