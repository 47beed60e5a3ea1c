import { APP_IDENTITY } from "@ground/settings";
import { Show } from "solid-js";
import { Button } from "../kit";
import { openOutside } from "./open-outside";

const { name, scheme, downloadPage } = APP_IDENTITY;

/** Whether the desktop application runs on this machine. A phone calls its system the same. */
const canRunDesktopApp = (): boolean =>
  /Linux/.test(navigator.platform) && !/Android/.test(navigator.userAgent);

/** The ways into the desktop application, and the one that ends the notice. */
export function OpenDesktopAppButtons(props: { link?: "open" | "record"; onDone?: () => void }) {
  return (
    <>
      <Show when={props.onDone}>
        <Button variant="secondary" onClick={() => props.onDone?.()}>
          Close
        </Button>
      </Show>
      <Show when={canRunDesktopApp()}>
        <Button
          variant="secondary"
          onClick={() => {
            location.href = `${scheme}://${props.link ?? "open"}`;
            props.onDone?.();
          }}
        >
          Open {name}
        </Button>
        <Show when={downloadPage}>
          {(page) => (
            <Button
              onClick={() => {
                openOutside(page());
                props.onDone?.();
              }}
            >
              Get desktop app
            </Button>
          )}
        </Show>
      </Show>
    </>
  );
}
