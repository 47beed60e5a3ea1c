import { MAIN_CHANNELS as C } from "@contracts/channels";
import { recordOf, textOf } from "../../request-data";
import type { DesktopApp, DesktopArea } from "../area";

/** What pages ask of the main window and of the system around it. */
export const windowArea = ({ pane, theme, openExternal }: DesktopApp): DesktopArea => ({
  handlers: {
    [C.APP_OPEN_EXTERNAL]: (data) => openExternal(new URL(textOf(recordOf(data), "url")).href),
    [C.WINDOW_THEME]: (data) => theme.report(data),
    [C.WINDOW_IS_FULLSCREEN]: () => pane()?.fullscreen ?? false,
    async [C.WINDOW_CAPTURE](_, { view }) {
      const { png, size } = await view.picture();
      return { base64: Buffer.from(png).toString("base64"), ...size };
    },
  },
});
