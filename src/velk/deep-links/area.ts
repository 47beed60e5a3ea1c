import { MAIN_CHANNELS as C } from "@contracts/channels";
import type { DesktopApp, DesktopArea } from "../area";

/** Pages take the links that are for them. */
export const deepLinksArea = ({ links }: DesktopApp): DesktopArea => ({
  handlers: {
    [C.AUTH_GET_PENDING_CALLBACK]: (_, { view }) => links.takePendingDeepLink(C.AUTH_CALLBACK, view),
  },
  onTab: (page) => void page.onNewDocument(() => links.forget(page)),
});
