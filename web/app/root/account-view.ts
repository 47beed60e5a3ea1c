import { useSearchParams } from "@solidjs/router";
import type { IconName } from "@ui/icons";

/** What the account dialog shows, in the order of its entries. */
export const ACCOUNT_SECTIONS = [
  { id: "account", label: "Account", icon: "user", needsAccount: true },
  { id: "team", label: "Team", icon: "team", needsAccount: true },
  { id: "exports", label: "Exports", icon: "film-video-export", needsAccount: true },
  { id: "settings", label: "Settings", icon: "settings", needsAccount: false },
  { id: "help", label: "Help", icon: "help", needsAccount: false },
] as const satisfies readonly { id: string; label: string; icon: IconName; needsAccount: boolean }[];

export type AccountView = (typeof ACCOUNT_SECTIONS)[number]["id"];

/** The section that an address names, if any. */
export function accountViewOf(value: string | string[] | undefined): AccountView | null {
  const named = Array.isArray(value) ? value[0] : value;
  return ACCOUNT_SECTIONS.find(({ id }) => id === named)?.id ?? null;
}

export const needsAccount = (view: AccountView): boolean =>
  ACCOUNT_SECTIONS.some((section) => section.id === view && section.needsAccount);

/** The open section stands in the page's address, so that links lead to it and a reload stays there. */
export function useAccountView() {
  const [query, setQuery] = useSearchParams<{ dashboard?: string | string[] }>();
  const show = (view: AccountView | null) =>
    setQuery({ dashboard: view ?? undefined }, { replace: true, scroll: false });
  return { view: () => accountViewOf(query.dashboard), show };
}
