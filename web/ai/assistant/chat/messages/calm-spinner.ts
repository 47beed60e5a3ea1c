/** It turns in steps: a film that plays beside it would otherwise share each frame with it. */
export const CALM_SPINNER = "size-5 p-0.5 [animation-timing-function:steps(12)]";
