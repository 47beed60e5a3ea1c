/** A dialog hides all that stands outside it from screen readers, a list or menu that opened inside it included. */
export const keepReadable = (place: HTMLElement): void => {
  place.dataset.reactAriaTopLayer = "true";
};
