/*
 * Opens a dialog about the recorder from plain code, without a place for it in the page's own
 * tree. The first call mounts it in an element added to the body; every call then sets the shared
 * signal that opens it.
 */
import { APP_IDENTITY } from "@ground/settings";
import { OpenDesktopAppButtons } from "@ui/controls";
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from "@ui/kit";
import { createSignal } from "solid-js";
import { render } from "solid-js/web";

const { name } = APP_IDENTITY;
const [isOpen, setOpen] = createSignal(false);
let isMounted = false;

/** Tells where the recorder lives, over whatever page is shown. */
export function showRecorderDialog(): void {
  // Without this check each call would add another dialog, and all of them would open together on
  // the one signal.
  if (!isMounted) {
    isMounted = true;
    render(
      () => <RecorderDesktopOnlyDialog open={isOpen()} onOpenChange={setOpen} />,
      document.body.appendChild(document.createElement("div")),
    );
  }
  setOpen(true);
}

/**
 * Holds no open state of its own: closing, also from the buttons, goes through `onOpenChange`.
 */
export function RecorderDesktopOnlyDialog(props: { open: boolean; onOpenChange: (open: boolean) => void }) {
  return (
    <Dialog open={props.open} onOpenChange={props.onOpenChange} preventScroll={false}>
      <DialogContent data-velk-recorder-desktop-only>
        <DialogHeader>
          <DialogTitle>Record with the desktop application</DialogTitle>
          <DialogDescription>
            The Recorder lives in {name}’s desktop application for Linux, where it follows your pointer and
            clicks while you record. Your recordings can be edited in Studio anywhere.
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <OpenDesktopAppButtons link="record" onDone={() => props.onOpenChange(false)} />
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
