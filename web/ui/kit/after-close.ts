/**
 * Runs what was chosen in a menu once the menu has closed and given the focus back: a field that opens before would
 * lose it again. `giveFocus` puts the focus elsewhere than on what opened the menu.
 */
export function useMenuActionAfterClose(giveFocus?: () => void) {
  let armed: (() => void) | undefined;
  return {
    arm: (action: () => void) => void (armed = action),
    onCloseAutoFocus(event: Event) {
      const action = armed;
      armed = undefined;
      if (!action && !giveFocus) return;
      event.preventDefault();
      giveFocus?.();
      action?.();
    },
  };
}
