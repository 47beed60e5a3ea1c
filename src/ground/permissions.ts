import type { Session } from "./devtools";
import { isGuest, toBrowserAddress } from "./page-server";

const PERMISSIONS = [
  "camera",
  "microphone",
  "notifications",
  "clipboard-read",
  "clipboard-write",
  "geolocation",
  "local-fonts",
  "window-management",
  "persistent-storage",
  "midi",
];

/** A permission question; both addresses are file addresses for packaged pages. */
export interface PermissionAsk {
  what: string;
  address: string;
  pageAddress: string;
}

/** What pages may use. The engine is told once for each origin, before the first document of it loads. */
export class Permissions {
  private readonly told = new Map<string, Promise<void>>();

  constructor(
    private readonly send: Session["send"],
    private readonly decide: (ask: PermissionAsk) => boolean,
  ) {}

  /** Resolves once the engine knows what a document may use. */
  async apply(address: string, pageAddress: string): Promise<void> {
    const { origin } = new URL(toBrowserAddress(address));
    if (origin === "null") return;
    const present = this.told.get(origin) ?? this.tell(origin, address, pageAddress);
    this.told.set(origin, present);
    await present;
  }

  /** Another browser knows nothing. */
  forget(): void {
    this.told.clear();
  }

  private async tell(origin: string, address: string, pageAddress: string) {
    const where = isGuest(origin)
      ? { origin: new URL(toBrowserAddress(pageAddress)).origin, embeddedOrigin: origin }
      : { origin };
    // Guests may copy to the clipboard, and nothing else.
    const isAllowed = (what: string) =>
      isGuest(origin) ? what === "clipboard-write" : this.decide({ what, address, pageAddress });
    await Promise.all(
      PERMISSIONS.map((name) =>
        this.send("Browser.setPermission", {
          permission: { name },
          setting: isAllowed(name) ? "granted" : "denied",
          ...where,
        }).catch(() => {}),
      ),
    );
  }
}
