import { useEngine } from "@ui/controls";
import { createEffect, lazy, onCleanup, Show, Suspense } from "solid-js";
import { linkByDesktop, linkByRelay } from "./carriers";
import {
  availableCarriers,
  closeLinkSetup,
  isLinkOn,
  isLinkSetupOpen,
  linkCarrier,
  linkSecret,
  relayAddress,
  restoreLink,
  setLinkState,
} from "./link-state";

const AiLinkSetupDialog = lazy(() => import("./setup-dialog"));

/** Lets assistants from outside into the open project while the person has that switched on. */
export function AiLinkConnector() {
  const engine = useEngine();
  const { world } = engine;
  if (!availableCarriers().length) return null;
  restoreLink(world.projectId);
  onCleanup(closeLinkSetup);
  createEffect(() => {
    // An assistant must not find an empty project while it is being opened.
    if (!engine.initialized || !isLinkOn()) return;
    const relay = relayAddress();
    const secret = linkSecret();
    if (linkCarrier() === "desktop") linkByDesktop(world);
    else if (relay && secret) linkByRelay(world, relay, secret);
    onCleanup(() => setLinkState("off"));
  });
  return (
    <Show when={isLinkSetupOpen()}>
      <Suspense>
        <AiLinkSetupDialog projectId={world.projectId} />
      </Suspense>
    </Show>
  );
}
