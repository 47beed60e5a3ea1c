import { authorizeOrvelAccess, isOrvelAccessDocument, orvelGateway } from "./access";
import type { OrvelGate } from "./view";

/** The gateway in front of the service; null unless settings name one. */
export function orvelGate(service: string, openBrowser: (address: string) => void): OrvelGate | null {
  const gateway = orvelGateway(new URL(service).origin);
  return (
    gateway && {
      isDocument: (address) => isOrvelAccessDocument(address, gateway),
      authorize: (signal) => authorizeOrvelAccess(openBrowser, signal, gateway),
    }
  );
}
