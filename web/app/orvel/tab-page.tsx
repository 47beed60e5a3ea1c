import { OrvelTabHost } from "@orvel/host/tab-host";
import { useAuth } from "@ui/controls";
import { Show } from "solid-js";
import { SignedOutPage } from "./signed-out-page";

/** Orvel in a tab of the desktop application. */
export default function OrvelTabPage() {
  const auth = useAuth();
  return (
    <Show when={auth.isAuthenticated() && !auth.headless()} fallback={<SignedOutPage />}>
      <OrvelTabHost />
    </Show>
  );
}
