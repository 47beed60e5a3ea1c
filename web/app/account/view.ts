import { useSearchParams } from "@solidjs/router";
import type { IconName } from "@ui/icons";

/** What the account dialog shows, in the order of its entries. */
export const ACCOUNT_SECTIONS = [
  { id: "account", label: "Account", icon: "user" },
  { id: "team", label: "Team", icon: "team" },
  { id: "exports", label: "Exports", icon: "film-video-export" },
  { id: "settings", label: "Settings", icon: "settings" },
  { id: "help", label: "Help", icon: "help" },
] as const satisfies readonly { id: string; label: string; icon: IconName }[];

export type AccountView = (typeof ACCOUNT_SECTIONS)[number]["id"];

/** The section that an address names, if any. */
export function accountViewOf(value: string | string[] | undefined): AccountView | null {
  const named = Array.isArray(value) ? value[0] : value;
  return ACCOUNT_SECTIONS.find(({ id }) => id === named)?.id ?? null;
}

/** The open section stands in the page's address, so that links lead to it and a reload stays there. */
export function useAccountView() {
  const [query, setQuery] = useSearchParams<{ dashboard?: string | string[] }>();
  const show = (view: AccountView | null) =>
    setQuery({ dashboard: view ?? undefined }, { replace: true, scroll: false });
  return { view: () => accountViewOf(query.dashboard), show };
}
