import { render } from "solid-js/web";
import "@ui/theme/theme.css";
import { AppRoot } from "./root/app";

// The editor's own menus take the right button; the browser's would cover them.
document.addEventListener("contextmenu", (event) => event.preventDefault());
const { desktop } = globalThis as { desktop?: { platform: string } };
if (desktop) document.documentElement.dataset.platform = desktop.platform;

render(() => <AppRoot />, document.getElementById("root") as HTMLElement);
