/*
 * Shows a page's children, or on a phone, where the route doesn't fit, a page loaded on demand in
 * their place. That page is told which tool the route belongs to, unless the route is blocked.
 */
import { isFeatureOff } from "@ground/settings";
import { useLocation } from "@solidjs/router";
import { onDemand } from "@ui/controls";
import { PageSpinner } from "@ui/kit";
import { type ParentProps, Show } from "solid-js";
import { isPhoneBrowser } from "../root/device";
import { phoneRouteClass } from "../root/phone-route";
import { activeRailTool } from "./tool-rail";

const PhonePage = onDemand(
  async () => (await import("../root/phone-pages")).default,
  () => <PageSpinner label="Loading the page" class="h-full" />,
);

/** The editor needs a computer: on a phone its pages say so, and how to go on there. */
export function PhoneRouteGate(props: ParentProps) {
  const location = useLocation();
  const routeClass = () =>
    isPhoneBrowser() ? phoneRouteClass(location.pathname, !isFeatureOff("home.launcher-orvel")) : "fits";
  const app = () => {
    if (routeClass() === "blocked") return null;
    // `activeRailTool` compares whole paths, so slashes at the end go first: `/stock/` becomes
    // `/stock`, and `/` becomes an empty path that belongs to no tool.
    return activeRailTool(location.pathname.replace(/\/+$/, ""), new URLSearchParams(location.search));
  };
  return (
    <Show when={routeClass() !== "fits"} fallback={props.children}>
      <PhonePage app={app()} />
    </Show>
  );
}
