export { LibraryFilePicker } from "./file-picker";
export { LibraryView } from "./library-view";
