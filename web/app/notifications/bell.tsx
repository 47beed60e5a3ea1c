import { useNavigate } from "@solidjs/router";
import { openOutside, useAuth } from "@ui/controls";
import { type ComponentProps, lazy, Show, Suspense } from "solid-js";
import { isPhoneBrowser } from "../root/device";

const NotificationsPopover = lazy(async () => ({
  default: (await import("./popover")).NotificationsPopover,
}));

/** The bell of whoever is signed in, wherever the account's menu stands. */
export function Bell(props: Pick<ComponentProps<typeof NotificationsPopover>, "placement">) {
  const auth = useAuth();
  const navigate = useNavigate();
  return (
    // It comes a moment later, and nothing moves for it.
    <Suspense fallback={<span class="size-7" />}>
      <Show when={auth.user()?.id}>
        {(ownerId) => (
          <NotificationsPopover
            ownerId={ownerId()}
            placement={props.placement}
            bottomSheet={isPhoneBrowser()}
            onOpen={(link) => (link.startsWith("/") ? navigate(link) : openOutside(link))}
          />
        )}
      </Show>
    </Suspense>
  );
}
