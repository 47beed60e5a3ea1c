/*
 * Draws the corner of a page that belongs to the account: the menu when there is a user, the
 * sign-in button when there is none, and a short note beside either when the service is in
 * trouble. Both the note and the button follow serviceTrouble(), so they change without being
 * told. The button also starts a delayed question about the service's status, which the menu
 * doesn't.
 */
import { readServiceStatus, serviceTrouble, splitUserName } from "@engine/cloud";
import { isDesktopApp } from "@engine/page";
import { useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Avatar,
  Button,
  cn,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
} from "@ui/kit";
import { onCleanup, Show } from "solid-js";
import { openSignIn } from "./open";

/** Who is signed in, or the way to it. It is also the one place that says when accounts can't be reached. */
export function AccountCorner(props: { class?: string }) {
  const auth = useAuth();
  // A service that isn't configured is mentioned to everybody. Other trouble is mentioned only to
  // somebody signed in: when it is offline and there is no user, this gives null and the button
  // stands alone.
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
      <Show when={auth.user()} fallback={<SignInButton />}>
        <AccountMenu />
      </Show>
    </div>
  );
}

/** For pages in a browser; in the desktop application it stands in the title bar. */
export const PageAccountCorner = (props: { class?: string }) => (
  <Show when={!isDesktopApp()}>
    <AccountCorner class={props.class} />
  </Show>
);

/** The first picture comes before the service is asked anything. */
const STATUS_DELAY_MS = 3000;

function SignInButton() {
  // The timer stands outside the Show below, so it runs even while the button is hidden. Signing
  // in puts the menu in this component's place, and the cleanup then drops a question that hasn't
  // been asked yet.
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

function AccountMenu() {
  const auth = useAuth();
  const email = () => auth.user()?.email ?? "";
  // Two empty parts leave a single space, which trim() turns into "", so the address is taken next
  // and "User" last. When the address serves as the name, the menu leaves out its second line.
  const name = () => {
    const { first, last } = splitUserName(auth.user());
    return `${first} ${last}`.trim() || email() || "User";
  };
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger aria-label="Open account menu" class="rounded-full">
        <Avatar name={name()} class="size-7" />
      </DropdownMenuTrigger>
      <DropdownMenuContent>
        <div class="flex items-center gap-2 px-2 py-1.5">
          <Avatar name={name()} class="size-8" />
          <span class="grid min-w-0">
            <span class="truncate font-medium">{name()}</span>
            <Show when={email() !== name()}>
              <span class="truncate text-muted-foreground">{email()}</span>
            </Show>
          </span>
        </div>
        <DropdownMenuSeparator />
        <DropdownMenuItem danger onSelect={() => void auth.signOut()}>
          <Icon name="log-out" />
          Log out
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
