import { isDesktopApp } from "@ground/page";
import { readServiceStatus, serviceTrouble } from "@service/session";
import { openSignIn, useAuth } from "@ui/controls";
import { Button, cn, Tooltip, TooltipContent, TooltipIconButton, TooltipTrigger } from "@ui/kit";
import { onCleanup, Show, useContext } from "solid-js";
import { AccountMenu } from "../account/account-menu";
import { Bell } from "../notifications/bell";
import { useAccountView } from "../root/account-view";
import { ToolRailContext } from "./tool-rail";

/**
 * Who is signed in, or the way to it. It is also the one place that says when accounts can't be reached. `bare` leaves out
 * the menu, where it stands elsewhere.
 */
export function AccountCorner(props: { class?: string; bare?: boolean }) {
  const auth = useAuth();
  const { show } = useAccountView();
  const trouble = () => {
    if (serviceTrouble() === "not_configured") return "No accounts here";
    return serviceTrouble() && auth.user() ? "Account offline" : null;
  };
  return (
    <div class={cn("flex items-center gap-2", props.class)}>
      <Show when={trouble()}>
        <Tooltip>
          <TooltipTrigger as="span" tabIndex={0} class="rounded-sm text-muted-foreground">
            {trouble()}
          </TooltipTrigger>
          <TooltipContent>Everything else works. What you make stays on this device.</TooltipContent>
        </Tooltip>
      </Show>
      <Show
        when={auth.user()}
        fallback={
          <>
            <TooltipIconButton icon="settings" label="Settings" onClick={() => show("settings")} />
            <SignInButton />
          </>
        }
      >
        <Show when={!props.bare}>
          <Bell />
          <AccountMenu />
        </Show>
      </Show>
    </div>
  );
}

/** For pages in a browser; in the desktop application it stands in the title bar. */
export function PageAccountCorner(props: { class?: string }) {
  const rail = useContext(ToolRailContext);
  return (
    <Show when={!isDesktopApp()}>
      <AccountCorner class={props.class} bare={rail?.visible()} />
    </Show>
  );
}

/** The first picture comes before the service is asked anything. */
const STATUS_DELAY_MS = 3000;

function SignInButton() {
  const timer = setTimeout(readServiceStatus, STATUS_DELAY_MS);
  onCleanup(() => clearTimeout(timer));
  return (
    <Show when={serviceTrouble() !== "not_configured"}>
      <Button variant="secondary" onClick={openSignIn}>
        Sign in
      </Button>
    </Show>
  );
}
