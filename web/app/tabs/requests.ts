import { MAIN_CHANNELS, type MainQuestion, type MainRequest } from "@contracts/channels";
import { DESKTOP_HOME } from "@contracts/tabs";
import { mainBridgeClient } from "@ground/desktop";
import { toast, userFacingErrorMessage } from "@ui/kit";

export const showTabFailure = (error: unknown): void =>
  void toast.error(userFacingErrorMessage(error, "Couldn’t open this tab"));

/** A request of the person's to the tab manager: a failure is told, and nothing else changes. */
export const askTabs = <Channel extends MainRequest>(
  channel: Channel,
  ...data: MainQuestion<Channel>
): Promise<unknown> => mainBridgeClient.call(channel, ...data).catch(showTabFailure);

export const openTab = (route: string = DESKTOP_HOME): Promise<unknown> =>
  askTabs(MAIN_CHANNELS.TABS_CREATE, { route });
