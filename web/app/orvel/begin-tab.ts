import { normalizeOrvelReturnPath } from "@contracts/orvel-paths";
import { hasDesktopTabs } from "@ground/page";
import { isFeatureOff } from "@ground/settings";
import { openViewEarly } from "@orvel/host/open";
import { orvelRouteBase } from "./paths";

/** In a tab for Orvel, asks for what its frame needs before the page around it is put together. */
export function beginOrvelTab(): void {
  const { pathname, searchParams } = new URL(location.hash.slice(1), "http://app.invalid");
  if (!hasDesktopTabs() || !orvelRouteBase(pathname) || isFeatureOff("home.launcher-orvel")) return;
  openViewEarly(normalizeOrvelReturnPath(searchParams.get("return")));
  // Whoever shows the page says when it can't be loaded.
  import("./tab-page").catch(() => {});
}
