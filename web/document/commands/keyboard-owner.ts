let isTaken = (): boolean => false;

/** Tells whether something lies over the editor that the keys belong to, such as an open menu or dialog. */
export function registerKeyboardOwner(test: () => boolean): void {
  isTaken = test;
}

export const isKeyboardTaken = (): boolean => isTaken();
