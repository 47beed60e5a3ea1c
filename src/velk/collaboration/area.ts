import { MAIN_CHANNELS } from "@contracts/channels";
import type { DesktopApp, DesktopArea } from "../area";
import { collaborationProxyFetch } from "./proxy";

/** What pages ask about a project that several people work on. */
export const collaborationArea = ({ askService }: DesktopApp): DesktopArea => ({
  handlers: { [MAIN_CHANNELS.COLLABORATION_FETCH]: (data) => collaborationProxyFetch(data, askService) },
});
