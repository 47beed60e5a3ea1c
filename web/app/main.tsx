import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { AppRoot } from "./root/app";

// The editor's own menus take the right button; the browser's would cover them. They stay closed when the event
// was stopped before it reached them, so this comes last.
window.addEventListener("contextmenu", (event) => event.preventDefault());
const { desktop } = globalThis as { desktop?: { platform: string } };
if (desktop) document.documentElement.dataset.platform = desktop.platform;

render(() => <AppRoot />, document.getElementById("root") as HTMLElement);
