import { CLI_WIRE, type DesktopBridge, MAIN_WIRE } from "@contracts/channels";
import type { BridgeGround } from "../ground";

/** The start argument of every tab's page. */
export const TAB_FLAG = "--velk-desktop-tab";

const CONTRACT = {
  tabFlag: TAB_FLAG,
  toMain: [MAIN_WIRE.REQUEST] as string[],
  toPage: [MAIN_WIRE.RESPONSE, MAIN_WIRE.EVENT, CLI_WIRE.CONNECT] as string[],
};

/** Runs as a text in each tab's page, so it may use nothing but its arguments and what every page has. */
function tabBridge(ground: BridgeGround, contract: typeof CONTRACT) {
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
}

/** The bridge script of tab pages, with the same wires and values as the process and the pages. */
export const TAB_BRIDGE_SCRIPT = `(ground) => (${tabBridge})(ground, ${JSON.stringify(CONTRACT)})`;
