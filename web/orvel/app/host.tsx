import { ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";
import { useThemePreference } from "@ui/theme";
import { createSignal, type JSX, onMount, Show } from "solid-js";
import { createOrvelApiClient, createOrvelFetch } from "../client";
import { createMediaGeometry } from "../pictures/geometry";
import type { OrvelSurroundings, OrvelViewer } from "../root/context";
import "./orvel.css";
import { metricsOfWindow } from "../pictures/masonry";
import { watchSize } from "../pictures/size";
import { createOrvelRoutes } from "../root/routes";
import { OrvelPhoneTopBar } from "./phone-top-bar";
import { OrvelApp } from "./root";

/** All of Orvel, for a page that knows who is signed in. It takes the whole place that it stands in. */
export function OrvelHost(
  props: OrvelSurroundings & {
    viewer: OrvelViewer;
    /** The path under which it stands. */
    routeBase?: string;
    /** Renews the sign-in at Orvel; false when that can't be done. */
    resynchronize(): Promise<boolean>;
    /** Leads from the top bar to the rest of the application. */
    headerMenu?: JSX.Element;
    /** The same on a phone. */
    phoneMenu?: (() => JSX.Element) | undefined;
    /** The page's path and query, where others than Orvel change them, too. */
    path?: string | undefined;
    /** Orvel has changed the page's address. */
    onNavigate?: () => void;
  },
) {
  const routes = createOrvelRoutes(props.routeBase ?? ORVEL_WEB_PATH_PREFIX);
  // Links of the application's first generation lead here.
  if (location.pathname.replace(/\/+$/, "") === `${routes.base}/notifications`) {
    history.replaceState(history.state, "", routes.home() + location.hash);
  }
  const client = createOrvelApiClient({
    fetch: createOrvelFetch({
      fetch: (address, init) => fetch(address, init),
      resynchronize: () => props.resynchronize(),
    }),
    identity: () => props.viewer.id,
  });
  const theme = useThemePreference();
  const [viewport, setViewport] = createSignal({ width: innerWidth, height: innerHeight });
  const geometry = createMediaGeometry(() => metricsOfWindow(viewport().width));
  let host!: HTMLDivElement;
  onMount(() => {
    watchSize(host, () => {
      const { clientWidth: width, clientHeight: height } = host;
      if (width > 0) setViewport({ width, height });
    });
  });
  return (
    <div
      ref={host}
      data-orvel-solid-entry
      data-theme={theme()}
      class="orvel velk-orvel-host absolute inset-0 overflow-y-auto overscroll-contain bg-canvas [--app-header-height:48px] max-[821px]:[--app-header-height:0px]"
    >
      <OrvelApp
        client={client}
        routes={routes}
        geometry={geometry}
        viewer={props.viewer}
        viewport={viewport()}
        host={() => host}
        surroundings={props}
        headerMenu={props.headerMenu}
        path={props.path}
        onNavigate={props.onNavigate}
      >
        <Show when={props.phoneMenu}>
          {(menu) => <OrvelPhoneTopBar host={() => host}>{menu()()}</OrvelPhoneTopBar>}
        </Show>
      </OrvelApp>
    </div>
  );
}
