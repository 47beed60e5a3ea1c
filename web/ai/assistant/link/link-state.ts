import { projectSignal } from "@ground/basics";
import { isDesktopApp } from "@ground/page";
import { createSignal } from "solid-js";

/** The road on which an assistant's calls come: the desktop process on this machine, or a relay on the net. */
export type Carrier = "desktop" | "cloud";

/** "taken": another tab has the relay's link. */
export type LinkState = "off" | "waiting" | "connected" | "taken";

const CARRIER_KEY = "velk.ai.carrier";
/** The relay's address; nothing here writes it. */
const BRIDGE_KEY = "velk.ai.bridge";
const SECRET_KEY = "velk.ai.secret";
const linkStorageKey = (projectId: string) => `velk.link.${projectId}`;

/** Of this tab alone: its project in which the person uses the chat. */
const CHAT_KEY = "velk.link.chat";

/** Reads a setting, or writes the one that is given. Without storage there is none. */
function storedValue(storage: () => Storage, key: string, value?: string): string | null {
  try {
    if (value !== undefined) storage().setItem(key, value);
    return storage().getItem(key);
  } catch {
    return null;
  }
}
const localStorageValue = (key: string, value?: string) => storedValue(() => localStorage, key, value);
const chatValue = (projectId?: string) => storedValue(() => sessionStorage, CHAT_KEY, projectId);

export const [isLinkOn, setIsLinkOn] = projectSignal(false);
export const [linkState, setLinkState] = projectSignal<LinkState>("off");
export const [linkCarrier, setLinkCarrier] = createSignal<Carrier | null>(null);
export const [linkSecret, setLinkSecret] = createSignal<string | null>(null);
/** Takes the relay's link from another tab; null where there is no relay. */
export const [reconnectLink, setReconnectLink] = projectSignal<(() => void) | null>(null);
const [isLinkSetupOpen, setIsLinkSetupOpen] = projectSignal(false);

export { isLinkSetupOpen };

/** Shows how to let an assistant from outside into the open project. */
export const openLinkSetup = () => void setIsLinkSetupOpen(true);
export const closeLinkSetup = () => void setIsLinkSetupOpen(false);

/** Without a slash at its end. */
export function relayAddress(): string | null {
  const address = localStorageValue(BRIDGE_KEY);
  return address && /^https?:/.test(address) && URL.canParse(address) ? address.replace(/\/$/, "") : null;
}

export function availableCarriers(): Carrier[] {
  const carriers: Carrier[] = [];
  if (isDesktopApp()) carriers.push("desktop");
  if (relayAddress()) carriers.push("cloud");
  return carriers;
}

/** Names this person's link at the relay. A new one ends what the old one let in. */
export function ensureAiLinkSecret(rotate = false): string {
  const known = rotate ? null : localStorageValue(SECRET_KEY);
  if (known) return known;
  const bytes = String.fromCharCode(...crypto.getRandomValues(new Uint8Array(32)));
  const secret = btoa(bytes).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
  localStorageValue(SECRET_KEY, secret);
  return secret;
}

export function switchLink(projectId: string, on: boolean): void {
  localStorageValue(linkStorageKey(projectId), on ? "1" : "0");
  setIsLinkOn(on);
}

export function chooseCarrier(carrier: Carrier): void {
  localStorageValue(CARRIER_KEY, carrier);
  setLinkCarrier(carrier);
}

const [chatProject, setChatProject] = projectSignal<string | null>(null);

/** The project in which the person uses the chat. */
export { chatProject };

/** Lets the application's own chat into a project, and nobody else. An agent at work goes on after a reload. */
export function enableLinkForChat(projectId: string): void {
  chatValue(projectId);
  setChatProject(projectId);
}

/** Brings back what the person chose for this project. */
export function restoreLink(projectId: string): void {
  const carriers = availableCarriers();
  const chosen = localStorageValue(CARRIER_KEY);
  setIsLinkOn(localStorageValue(linkStorageKey(projectId)) === "1");
  setLinkCarrier(carriers.find((carrier) => carrier === chosen) ?? carriers[0] ?? null);
  setLinkSecret(relayAddress() && ensureAiLinkSecret());
  if (chatValue() === projectId) setChatProject(projectId);
}
