/** Whether a key belongs to a field that is being typed in, and not to a shortcut. */
export function isTypingTarget(event: Event): boolean {
  const target = event.target;
  return (
    target instanceof HTMLElement &&
    (target.tagName === "INPUT" || target.tagName === "TEXTAREA" || target.isContentEditable)
  );
}
