/*
 * Serves one library request from choice to reply: the picker loads on demand, the chosen files
 * are described and sent in packets, and the outcome is reported. Cancelling, sending and a failed
 * rendering all end in the same inner reply, where the first one wins.
 */
import type { OrvelLibraryPacket, OrvelLibraryRequest, OrvelLibraryStatus } from "@contracts/orvel-desktop";
import { Button } from "@ui/kit";
import { ErrorBoundary, lazy, onCleanup, onMount, type ParentProps, Suspense } from "solid-js";
import { describeFiles, sendFilesToOrvel } from "./send-files";

/**
 * lazy renders the module's default export, so the view has to keep one.
 */
const OrvelLibraryPickerView = lazy(() => import("./library-picker-view"));

/** Has the person choose from their media library, and sends that to Orvel's page. */
export function OrvelMediaPicker(props: {
  request: OrvelLibraryRequest;
  /** True once the page has the packet. */
  send(packet: OrvelLibraryPacket): Promise<boolean>;
  /** Called once, unless the picker is taken away before. */
  reply(status: OrvelLibraryStatus): void;
}) {
  // Guards the single reply, and is also what sendFilesToOrvel asks between chunks, so cancelling
  // stops a transfer under way.
  let isWaiting = true;
  const reply = (status: OrvelLibraryStatus) => {
    if (!isWaiting) return;
    isWaiting = false;
    props.reply(status);
  };
  onCleanup(() => {
    isWaiting = false;
  });
  const cancel = () => reply("cancelled");

  async function pick(files: File[]): Promise<void> {
    // The library tells what is wrong with the choice, and the person can make another one.
    const described = describeFiles(files, props.request.media);
    const isSent = await sendFilesToOrvel(files, described, props.send, () => isWaiting);
    // After a cancel in the middle of sending, isSent is false, but this "failed" is dropped
    // because "cancelled" has gone out already.
    reply(isSent ? "picked" : "failed");
  }
  return (
    <ErrorBoundary
      fallback={(error) => {
        console.error("[velk/orvel] the media library could not be shown", error);
        // Put off until the current rendering is done, since the reply runs the host's code.
        queueMicrotask(() => reply("failed"));
        return <Opening>Media library could not open.</Opening>;
      }}
    >
      <Suspense
        fallback={
          <Opening>
            Opening media library… <CancelButton onCancel={cancel} />
          </Opening>
        }
      >
        <OrvelLibraryPickerView media={props.request.media} onPick={pick} onClose={cancel} />
      </Suspense>
    </ErrorBoundary>
  );
}

const Opening = (props: ParentProps) => (
  <div role="status" class="absolute inset-0 grid place-content-center justify-items-center gap-4 text-sm">
    {props.children}
  </div>
);

function CancelButton(props: { onCancel(): void }) {
  let button!: HTMLButtonElement;
  onMount(() => {
    button.focus({ preventScroll: true });
    const cancel = (event: KeyboardEvent) => {
      // An Escape that something else has already handled must not cancel the request as well.
      if (event.key !== "Escape" || event.defaultPrevented) return;
      event.preventDefault();
      props.onCancel();
    };
    addEventListener("keydown", cancel);
    onCleanup(() => removeEventListener("keydown", cancel));
  });
  return (
    <Button ref={button} variant="secondary" onClick={() => props.onCancel()}>
      Cancel
    </Button>
  );
}
