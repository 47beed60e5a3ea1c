// Projects and media of an account. Pages that show none load only what tells who is signed in.
export * from "./document-body";
export * from "./download";
export * from "./generation";
export * from "./generation-models";
export * from "./library-changes";
export * from "./makers";
export * from "./media-pull";
export * from "./media-upload";
export * from "./project-deletion";
export * from "./project-list";
export * from "./projects";
export * from "./recycle";
export * from "./row-pictures";
export * from "./studio-api";
export * from "./team";
export * from "./transcription";
export * from "./uploads";
