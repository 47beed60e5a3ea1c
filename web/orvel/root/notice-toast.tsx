/*
 * Keeps a toast up while this component is mounted and renders nothing in its own place. An effect
 * shows it again under the same id when its content changes, which updates it in place; a
 * persistent one whose action was pressed returns under a new id, and cleanup takes it away.
 */
import { toast } from "@ui/kit";
import { createEffect, createSignal, type JSX, on, onCleanup } from "solid-js";

const SHOWN_AGAIN_MS = 400;
let count = 0;
const newId = () => `velk-orvel-notice-${count++}`;

/** A notice that stands for as long as its reason does. */
export function NoticeToast(props: {
  message: string;
  kind?: "message" | "error" | "success" | "loading";
  action?: { label: string; onClick(): void } | undefined;
  /** The person can't put it away. */
  persistent?: boolean;
  thumbnail?: JSX.Element;
  onDismiss?: () => void;
}) {
  let id = newId();
  const [revision, setRevision] = createSignal(0);
  let isGone = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function act(): void {
    props.action?.onClick();
    if (!props.persistent) return;
    // The press has closed it, but not what it is about.
    timer = setTimeout(() => {
      id = newId();
      setRevision((before) => before + 1);
    }, SHOWN_AGAIN_MS);
  }
  // The callback is untracked: a new onClick alone shows nothing again, but act reads props.action
  // at the press and so calls the latest.
  createEffect(
    on([() => props.message, () => props.kind, () => props.action?.label, revision], () => {
      const { message, kind = "message", action, persistent, thumbnail } = props;
      const show = kind === "message" ? toast : toast[kind];
      show(message, {
        id,
        duration: Number.POSITIVE_INFINITY,
        ...(persistent && { dismissible: false, closeButton: false }),
        ...(action && { action: { label: action.label, onClick: act } }),
        ...(thumbnail && {
          icon: (
            <span
              aria-hidden="true"
              class="velk-orvel-toast-thumb block size-6 shrink-0 overflow-hidden rounded-sm [&>*]:size-full [&>*]:object-cover"
            >
              {thumbnail}
            </span>
          ),
        }),
        onDismiss: () => {
          if (!isGone) props.onDismiss?.();
        },
      });
    }),
  );
  // isGone is set first, so that a dismissal from here isn't told to onDismiss. Clearing the timer
  // keeps a persistent notice from coming back.
  onCleanup(() => {
    isGone = true;
    clearTimeout(timer);
    toast.dismiss(id);
  });
  return null;
}
