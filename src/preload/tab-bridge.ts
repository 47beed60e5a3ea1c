import { CLI_WIRE, type DesktopBridge, MAIN_WIRE } from "@contracts/channels";
import {
  isRecorderCaptureToken,
  RECORDER_FRAMES_CLOSE,
  RECORDER_FRAMES_OPEN,
  RECORDER_FRAMES_PORT,
} from "@contracts/recorder";
import type { BridgeGround } from "../ground";

/** The start argument of every tab's page. */
export const TAB_FLAG = "--velk-desktop-tab";

const CONTRACT = {
  tabFlag: TAB_FLAG,
  toMain: [MAIN_WIRE.REQUEST] as string[],
  toPage: [MAIN_WIRE.RESPONSE, MAIN_WIRE.EVENT, CLI_WIRE.CONNECT] as string[],
  framesOpen: RECORDER_FRAMES_OPEN,
  framesPort: RECORDER_FRAMES_PORT,
  framesClose: RECORDER_FRAMES_CLOSE,
};

/** Runs as a text in each tab's page, so it may use nothing but its arguments and what every page has. */
function tabBridge(ground: BridgeGround, contract: typeof CONTRACT, isToken: (value: unknown) => boolean) {
  const desktop: DesktopBridge = {
    getPathForFile: ground.pathOf,
    platform: ground.platform,
    tabs: ground.args.includes(contract.tabFlag),
    send: (wire, payload) => {
      if (contract.toMain.includes(wire)) ground.send(wire, payload);
    },
    on: (wire, callback) =>
      contract.toPage.includes(wire) ? ground.on(wire, callback as (data: unknown) => void) : () => {},
  };
  ground.expose("desktop", { ...desktop });

  // The recorder's captured frames reach the page on a port of their own, one at a time.
  let port: MessagePort | null = null;
  addEventListener("message", (event) => {
    if (event.source !== window || event.data?.type !== contract.framesOpen) return;
    const { token } = event.data;
    if (!isToken(token)) return;
    port?.close();
    const channel = new MessageChannel();
    const own = channel.port1;
    port = own;
    own.onmessage = ({ data }) => {
      if (data !== contract.framesClose) return;
      own.close();
      if (port === own) port = null;
    };
    window.postMessage({ type: contract.framesPort, token }, "/", [channel.port2]);
  });
}

/** The bridge script of tab pages, with the same wires and values as the process and the pages. */
export const TAB_BRIDGE_SCRIPT = `(ground) => (${tabBridge})(ground, ${JSON.stringify(CONTRACT)}, ${isRecorderCaptureToken})`;
