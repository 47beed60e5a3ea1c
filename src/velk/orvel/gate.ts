import { authorizeOrvelAccess, isOrvelAccessDocument, orvelGateway } from "./access";
import type { OrvelGate } from "./view";

/** The gateway in front of Orvel; null unless settings name it and what it guards. */
export function orvelGate(openBrowser: (address: string) => void, env = process.env): OrvelGate | null {
  const { VELK_ACCESS_WEB_ORIGIN: web } = env;
  const gateway = web && URL.canParse(web) ? orvelGateway(new URL(web).origin, env) : null;
  return (
    gateway && {
      isDocument: (address) => isOrvelAccessDocument(address, gateway),
      authorize: (signal) => authorizeOrvelAccess(openBrowser, signal, gateway),
    }
  );
}
