/** What the tools of the project can go back to: the files and media that the person has shown in the chat. */
export interface AttachmentOriginal {
  name: string;
  /** Absent for what came from the project's media. */
  file?: File;
  /** What the project's media know it by, once it is there. */
  mediaId?: string;
}

/** They stay for the life of the page: an assistant may come back to what it was shown long before. */
const originals = new Map<string, AttachmentOriginal>();
let made = 0;

export const velkNewAttachmentId = (): string =>
  `a${Date.now().toString(36).slice(-4)}${(made++).toString(36)}`;

export const keepAttachmentOriginal = (id: string, original: AttachmentOriginal): void =>
  void originals.set(id, original);
export const velkAttachmentOriginal = (id: string): AttachmentOriginal | undefined => originals.get(id);
export const velkForgetAttachment = (id: string): void => void originals.delete(id);

const PHOTO_NAME = /\.(png|jpe?g|webp|gif|hei[cf]|avif|svg)$/i;
const VIDEO_NAME = /\.(mp4|mov|m4v|webm|mkv)$/i;

export const velkIsVideoFile = ({ type, name }: File): boolean =>
  type.startsWith("video/") || VIDEO_NAME.test(name);
export const velkIsPhotoFile = ({ type, name }: File): boolean =>
  type.startsWith("image/") || PHOTO_NAME.test(name);

export const UNSUPPORTED_FILE = "Only photos and videos can be attached";
export const NAMELESS_PHOTO = "Pasted image";
