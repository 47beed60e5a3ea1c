/*
 * Renders the avatar button and its menu of account sections, feedback, administrators' entries
 * and signing out. Entries that open a dialog hand their action to `later.arm`, which puts it off
 * until the menu has closed; going to the library and signing out need no such wait and run
 * directly. Whether the menu is open is kept here, so that `useDismissOnLeave` can close it as
 * well as the menu itself.
 */
import { displayNameOf, resolveAvatarUrl, setViewAsUser, viewAsUser } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Avatar,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { openFeedback } from "../feedback/open";
import { useDismissOnLeave } from "../notifications/dismiss-on-leave";
import { ACCOUNT_SECTIONS, useAccountView } from "../root/account-view";

/** Who is signed in, and the ways to all that is theirs. */
export function AccountMenu(props: { placement?: "bottom-end" | "right-end" }) {
  const auth = useAuth();
  const navigate = useNavigate();
  const { show } = useAccountView();
  // Set by the trigger's `ref` below. It gets the focus before a put-off action runs, so the
  // dialog remembers this button and not a menu entry that has gone. `preventScroll` keeps the
  // page from jumping on the way.
  let trigger!: HTMLElement;
  // A dialog gives the focus back to what had it before.
  const later = useMenuActionAfterClose(() => trigger.focus({ preventScroll: true }));
  // Empty without a user. The menu shows the address only where it differs from the name, so it
  // doesn't stand there twice when it serves as the name.
  const email = () => auth.user()?.email ?? "";
  const name = () => displayNameOf(auth.user());
  const [isOpen, setOpen] = createSignal(false);
  useDismissOnLeave(isOpen, () => setOpen(false));
  // The checkbox for viewing as a user depends on `adminRole` alone, while the library's entry
  // also needs `isAdmin`. The switch thus stays within reach where `isAdmin` is false, and can be
  // turned back. The library page itself also refuses while viewing as a user.
  return (
    <DropdownMenu open={isOpen()} onOpenChange={setOpen} placement={props.placement ?? "bottom-end"}>
      <DropdownMenuTrigger
        ref={(button: HTMLElement) => {
          trigger = button;
        }}
        aria-label="Open account menu"
        aria-description={name()}
        class="rounded-full phone:-mr-2 phone:grid phone:size-11 phone:place-items-center"
      >
        <Avatar name={name()} src={resolveAvatarUrl()} class="size-7" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="max-w-72" onCloseAutoFocus={later.onCloseAutoFocus}>
        <div aria-hidden="true" class="flex items-center gap-2 px-2 py-1.5">
          <Avatar name={name()} src={resolveAvatarUrl()} class="size-8" />
          <span class="grid min-w-0">
            <span class="truncate font-medium">{name()}</span>
            <Show when={email() !== name()}>
              <span class="truncate text-muted-foreground">{email()}</span>
            </Show>
          </span>
        </div>
        <DropdownMenuSeparator />
        <For each={ACCOUNT_SECTIONS}>
          {({ id, label, icon }) => (
            <DropdownMenuItem onSelect={() => later.arm(() => show(id))}>
              <Icon name={icon} />
              {label}
            </DropdownMenuItem>
          )}
        </For>
        <DropdownMenuItem onSelect={() => later.arm(() => openFeedback("menu"))}>
          <Icon name="ask-chat" />
          Send feedback
        </DropdownMenuItem>
        <Show when={auth.adminRole()}>
          <DropdownMenuSeparator />
          <Show when={auth.isAdmin()}>
            <DropdownMenuItem onSelect={() => navigate("/taste")}>
              <Icon name="bookmark" />
              Taste library
            </DropdownMenuItem>
          </Show>
          <DropdownMenuCheckboxItem checked={viewAsUser()} onChange={setViewAsUser}>
            View as a user
          </DropdownMenuCheckboxItem>
        </Show>
        <DropdownMenuSeparator />
        <DropdownMenuItem danger onSelect={() => void auth.signOut()}>
          <Icon name="log-out" />
          Log out
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
