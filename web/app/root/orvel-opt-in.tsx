import { useLocation } from "@solidjs/router";
import { createComputed, createContext, createSignal, type ParentProps, useContext } from "solid-js";

/** Where Orvel stands inside the application. */
export const ORVEL_WEB_APP_PATH = "/orvel";
/** Confirms who is signed in, and leads on to Orvel. */
const ENTRY = `/orvel-entry?return=${encodeURIComponent(ORVEL_WEB_APP_PATH)}`;
export const ORVEL_OPT_IN_STORAGE_KEY = "velk:orvel-app";

/** Whether links of this browser tab lead straight into Orvel, or to its entry page. */
export interface OrvelOptIn {
  enabled(): boolean;
  href(): string;
  optIn(): void;
}
export const OrvelOptInContext = createContext<OrvelOptIn>();
/** Undefined in the desktop application. */
export const useOrvelOptIn = () => useContext(OrvelOptInContext);

/** What an address says with "orvel-app=on" or "orvel-app=off"; null when it says nothing. */
export function parseOrvelOptInParam(query: string): boolean | null {
  const value = new URLSearchParams(query).get("orvel-app");
  return value === "on" ? true : value === "off" ? false : null;
}

export const orvelLink = (choice: OrvelOptIn | undefined): string =>
  choice?.enabled() === false ? ENTRY : ORVEL_WEB_APP_PATH;

function readChoice(): boolean {
  try {
    return sessionStorage.getItem(ORVEL_OPT_IN_STORAGE_KEY) !== "0";
  } catch {
    return true;
  }
}

export function OrvelOptInProvider(props: ParentProps) {
  const location = useLocation();
  const [enabled, setEnabled] = createSignal(readChoice());
  const choose = (wanted: boolean) => {
    setEnabled(wanted);
    try {
      sessionStorage.setItem(ORVEL_OPT_IN_STORAGE_KEY, wanted ? "1" : "0");
    } catch {
      // It holds until the page is left.
    }
  };
  createComputed(() => {
    const wanted = parseOrvelOptInParam(location.search);
    if (wanted !== null) choose(wanted);
  });
  return (
    <OrvelOptInContext.Provider
      value={{ enabled, href: () => ORVEL_WEB_APP_PATH, optIn: () => choose(true) }}
    >
      {props.children}
    </OrvelOptInContext.Provider>
  );
}
