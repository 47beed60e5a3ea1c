// The package's JSX build, which bundlers for Solid prefer, was made for a server and never measures its toasts:
// they would lie on one another. This is its build for pages.
export { Toaster as ToastRegion, toast } from "../../../node_modules/solid-sonner/dist/index.js";
