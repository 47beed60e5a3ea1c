/** Line icons on a grid of 24, in the colour of the text around them. */
export const ICONS = {
  mic: '<rect x="8.25" y="2.25" width="7.5" height="12" rx="3.75"/><path d="M5.25 11.25A6.75 6.75 0 0 0 12 18a6.75 6.75 0 0 0 6.75-6.75M11.5 18v3.75"/>',
  micOff:
    '<path d="M15.75 9V6A3.75 3.75 0 0 0 8.7 4.2M8.25 8.25V10.5a3.75 3.75 0 0 0 6 3M18.75 11.25a6.75 6.75 0 0 1-.68 2.96M16.05 16.65a6.75 6.75 0 0 1-10.8-5.4M12 18v3.75M3 3 21 21"/>',
  chevron: '<path d="M6.75 9.38 12 14.62l5.25-5.24"/>',
  folder:
    '<path d="M3.75 6A2.25 2.25 0 0 1 6 3.75H9.15a2.25 2.25 0 0 1 1.88 1L11.85 6a1.5 1.5 0 0 0 1.24 .75H18A2.25 2.25 0 0 1 20.25 9v9A2.25 2.25 0 0 1 18 20.25H6A2.25 2.25 0 0 1 3.75 18z"/>',
  close: '<path d="M6 6 18 18M18 6 6 18"/>',
  check: '<path d="M18.75 6.75 9.75 17.25l-4.5-4.5"/>',
  closeSmall: '<path d="M8.25 8.25l7.5 7.5M15.75 8.25l-7.5 7.5"/>',
  monitor:
    '<rect x="3.75" y="3.75" width="16.5" height="12" rx="1.88"/><path d="M12 15.75v4.5M8.25 20.25h7.5"/>',
  trash:
    '<path d="M3.75 6.75h16.5M8.25 6.75V5.25a1.5 1.5 0 0 1 1.5-1.5h4.5a1.5 1.5 0 0 1 1.5 1.5v1.5M5.25 6.75V18A2.25 2.25 0 0 0 7.5 20.25h9A2.25 2.25 0 0 0 18.75 18V6.75M9.75 11.25v4.5M14.25 11.25v4.5"/>',
  video:
    '<rect x="2.25" y="6.75" width="13.5" height="10.5" rx="2.25"/><path d="M15.75 10.5 20.7 7.35a.68 .68 0 0 1 1.05 .57v8.16a.68 .68 0 0 1-1.05 .57L15.75 13.5"/>',
  camera:
    '<path d="M8.85 5.25h6.3A1.5 1.5 0 0 1 16.46 6l.84 1.5a1.5 1.5 0 0 0 1.3 .75h.15a1.5 1.5 0 0 1 1.5 1.5v7.5a1.5 1.5 0 0 1-1.5 1.5H5.25a1.5 1.5 0 0 1-1.5-1.5V9.75a1.5 1.5 0 0 1 1.5-1.5H5.4A1.5 1.5 0 0 0 6.71 7.5L7.54 6a1.5 1.5 0 0 1 1.31-.75z"/><circle cx="12" cy="13.12" r="2.62"/>',
  webcam:
    '<circle cx="12" cy="9.75" r="7.5"/><circle cx="12" cy="9.75" r="3"/><path d="M11.5 17.25v4.5M6.75 21.75h10.5"/>',
  webcamOff:
    '<path d="M8.85 2.96a7.5 7.5 0 0 1 9.94 9.94M16.5 15.75A7.5 7.5 0 0 1 6 5.25M10.05 7.5a3 3 0 0 0 4.2 4.2M12 17.25v4.5M6.75 21.75h10.5M3 2.25l18 18"/>',
  pause:
    '<rect x="5.25" y="5.25" width="4.5" height="13.5" rx="1.12"/><rect x="14.25" y="5.25" width="4.5" height="13.5" rx="1.12"/>',
  play: '<path d="M6.75 5.85A1.5 1.5 0 0 1 9.04 4.57l9.76 6.15a1.5 1.5 0 0 1 0 2.55L9.05 19.42a1.5 1.5 0 0 1-2.3-1.27z"/>',
  bookmark:
    '<path d="M5.25 6A2.25 2.25 0 0 1 7.5 3.75h9A2.25 2.25 0 0 1 18.75 6V20.25L12 16.12 5.25 20.25z"/>',
} as const;

/** The product's mark, in one colour. */
export const MARK =
  '<svg class="mark" viewBox="0 0 24 24" fill="currentColor" aria-hidden="true"><path fill-rule="evenodd" transform="translate(-4.2312 -4.6332) scale(.050251)" d="M269.7 135.4A79.6 79.6 0 0 1 382.3 135.4L521.6 274.7A79.6 79.6 0 0 1 521.6 387.3L382.3 526.6A79.6 79.6 0 0 1 269.7 526.6L130.4 387.3A79.6 79.6 0 0 1 130.4 274.7zM213.82 331a112.2 113.6 0 1 0 224.4 0 112.2 113.6 0 1 0-224.4 0z"/></svg>';

/**
 * Wraps the shapes of one entry in an `svg` and gives back markup, not an element, so the caller
 * has to put it into HTML. The shapes name no colour or line width and inherit both from here;
 * with `fill="none"` a closed shape shows only its outline. The width counts in units of the grid:
 * 1.75 pixels at a size of 24, but 0.875 at 12. No size is set, so the styles of the class must
 * give one. A given `className` replaces "icon" instead of joining it: pass "icon large" to keep
 * both. Screen readers skip the picture, so a button with nothing else in it needs its own label.
 */
export const icon = (name: keyof typeof ICONS, className = "icon"): string =>
  `<svg class="${className}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${ICONS[name]}</svg>`;
