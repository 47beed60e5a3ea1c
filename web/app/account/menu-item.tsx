import { currentUser } from "@service/session";
import { DropdownMenuItem } from "@ui/kit";
import { useAccountView } from "../root/account-view";

/** Leads to the account; people without one have settings, too. */
export function AccountMenuItem() {
  const { show } = useAccountView();
  return (
    <DropdownMenuItem onSelect={() => show(currentUser() ? "account" : "settings")}>
      {currentUser() ? "Account" : "Settings"}
    </DropdownMenuItem>
  );
}
