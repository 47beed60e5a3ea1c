import { APP_IDENTITY } from "@engine/settings";
import { Show } from "solid-js";
import { Icon } from "../icons";
import { Button } from "../kit";

const { name, scheme, downloadPage } = APP_IDENTITY;

/** A tablet may call itself a Mac, but can be touched with several fingers. */
export const isMacBrowser = (): boolean => /Mac/.test(navigator.platform) && navigator.maxTouchPoints < 2;

/** The ways into the desktop application; where it doesn't run, only a button that ends the notice. */
export function OpenDesktopAppButtons(props: { link?: "open" | "record"; onDone?: () => void }) {
  return (
    <Show
      when={isMacBrowser()}
      fallback={props.onDone && <Button onClick={() => props.onDone?.()}>OK</Button>}
    >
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
              window.open(page(), "_blank", "noopener,noreferrer");
              props.onDone?.();
            }}
          >
            <Icon name="apple" />
            Download for Mac
          </Button>
        )}
      </Show>
    </Show>
  );
}
