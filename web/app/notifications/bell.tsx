import { orvelNotificationDestination } from "@contracts/tabs";
import { hasDesktopTabs } from "@ground/page";
import { useNavigate } from "@solidjs/router";
import { onDemand, openOutside, useAuth } from "@ui/controls";
import { type ComponentProps, Show } from "solid-js";
import { accountViewOf, useAccountView } from "../root/account-view";
import { isPhoneBrowser } from "../root/device";
import { openTab } from "../tabs/requests";

const NotificationsPopover = onDemand(
  async () => (await import("./popover")).NotificationsPopover,
  // It comes a moment later, and nothing moves for it.
  () => <span class="size-7 phone:size-11" />,
);

/** The tab that a link leads to. Orvel has one page there, which goes on to the place itself. */
function tabRouteOf(link: string): string {
  if (!link.startsWith("/orvel/")) return link;
  return orvelNotificationDestination(link) ? `/orvel?return=${encodeURIComponent(link)}` : "/orvel";
}

/** Opens what a notification is about, and leaves what the person is at as it is where it can. */
function useNotificationLinks(): (link: string) => void {
  const navigate = useNavigate();
  const { show } = useAccountView();
  return (link) => {
    if (!link.startsWith("/")) return openOutside(link);
    const section = link.startsWith("/?") && new URLSearchParams(link.slice(1)).getAll("dashboard");
    const view = section && accountViewOf(section);
    if (view) show(view);
    else if (hasDesktopTabs()) void openTab(tabRouteOf(link));
    else navigate(link);
  };
}

/** The bell of whoever is signed in, wherever the account's menu stands. */
export function Bell(props: Pick<ComponentProps<typeof NotificationsPopover>, "placement">) {
  const auth = useAuth();
  const open = useNotificationLinks();
  return (
    <Show when={auth.user()?.id}>
      {(ownerId) => (
        <NotificationsPopover
          ownerId={ownerId()}
          placement={props.placement}
          bottomSheet={isPhoneBrowser()}
          onOpen={open}
        />
      )}
    </Show>
  );
}
