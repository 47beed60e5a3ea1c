/*
 * Puts the parts of Orvel together for the application. With a service origin set at build time,
 * pages pass requests there and the gate stands in front; without one, the local disk's service
 * answers and there is no gate.
 */
import type { GuestPages } from "../../ground";
import { askElsewhere } from "../../main/service";
import type { DesktopApp, DesktopArea } from "../area";
import { createDesktopOrvel } from "./desktop";
import { orvelGate } from "./gate";
import { orvelPages } from "./pages";
import { orvelProxyHandlers } from "./proxy";

const { VITE_SERVICE_ORIGIN: elsewhere } = import.meta.env;

/** Orvel in tabs, and what other pages ask of it. */
export function orvelArea(app: DesktopApp): DesktopArea {
  const { ground, bridge, webFolder, devUrl, askService, openExternal } = app;
  const passToService: GuestPages = elsewhere
    ? askElsewhere(elsewhere)
    : (request, response) => {
        // A server request's `url` holds just path and query, so a base is needed to parse it; its
        // host isn't used.
        const { pathname } = new URL(request.url!, "http://velk");
        // Without a local service, or when it doesn't take the path, the page gets 503 instead of
        // waiting.
        if (!ground.disk.beyond?.answer(pathname, request, response)) response.writeHead(503).end();
      };
  const { handlers, onTab } = createDesktopOrvel(bridge, {
    pages: orvelPages(webFolder, passToService, devUrl),
    gate: elsewhere ? orvelGate(elsewhere, openExternal) : null,
    openExternal,
  });
  return { handlers: { ...handlers, ...orvelProxyHandlers(askService) }, onTab };
}
