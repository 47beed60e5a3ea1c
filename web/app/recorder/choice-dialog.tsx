import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  focusFirst,
} from "@ui/kit";
import type { JSX } from "solid-js";

/** Says something, and offers ways to go on; the keyboard is on the one that loses nothing. */
export function ChoiceDialog(props: {
  title: string;
  text: string;
  /** What it is about. */
  picture?: JSX.Element;
  /** Goes on with the recording. */
  action: string;
  onAction(): void;
  onClose(): void;
  /** Other ways, to the left of it. */
  children?: JSX.Element;
}) {
  let action!: HTMLButtonElement;
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && props.onClose()}>
      <DialogContent showCloseButton={false} onOpenAutoFocus={focusFirst(() => action)}>
        <DialogHeader>
          <DialogTitle>{props.title}</DialogTitle>
          <DialogDescription>{props.text}</DialogDescription>
        </DialogHeader>
        {props.picture}
        <DialogFooter>
          {props.children}
          <Button ref={action} onClick={() => props.onAction()}>
            {props.action}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
