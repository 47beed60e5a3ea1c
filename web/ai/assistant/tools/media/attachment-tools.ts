/*
 * Two assistant tools work on files that the user attached to a chat message: one brings the file
 * into the project's media, the other shows frames of an attached video. Both look the attachment
 * up by its id, then ask whether the project holds it already. The import writes the new asset's
 * id into the shared attachment record, which is how a later call finds the asset again. When a
 * file can't be had, the thrown error tells the assistant what to ask of the user.
 */
import { type AssetRecord, readAssetFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { clamp } from "@ground/basics";
import { importMediaAsset } from "@picture/media/import";
import { type AttachmentOriginal, velkAttachmentOriginal } from "../../chat/attachments/originals";
import { type Limits, optionalNumberArg, quoted, requireNumberArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/**
 * Spread into `clamp` as lowest and highest, so a max_frames of 2 counts as 4 and one of 200 as
 * 96; neither is refused.
 */
const MOST_FRAMES: Limits = [4, 96];
const USUAL_FRAMES = 48;

/** What the person attached to a message; `advice` is for one that this page doesn't know. */
function requireOriginal(id: unknown, advice: string): AttachmentOriginal {
  const original = velkAttachmentOriginal(String(id ?? ""));
  if (original) return original;
  throw new Error(`No attachment ${quoted(id)} here — it may be from before Velk was reloaded. ${advice}`);
}

/** The item of the project's media that an attachment is, as long as it is there. */
const assetOf = (world: EditorWorld, { mediaId }: AttachmentOriginal): AssetRecord | undefined =>
  mediaId ? world.assets.get(mediaId) : undefined;

export const importAttachmentTool: Tool = {
  name: "import_attachment",
  kind: "edits",
  description:
    "Bring a photo or video that the user attached to the chat into the project's Media, unless it is there already. Returns the media_id for add_image or a template's images.",
  inputSchema: objectSchema({ attachment_id: text() }, ["attachment_id"]),
  async run(world, { attachment_id }, call) {
    const original = requireOriginal(
      attachment_id,
      "Ask the user to drop the file into Media, then use list_media.",
    );
    const { file, name } = original;
    // A `mediaId` alone doesn't count: once its asset has left `world.assets`, this is undefined
    // and the file is imported anew.
    const present = assetOf(world, original);
    if (present) return toolTextResult({ media_id: present.id, name, already_in_media: true });
    if (!file) {
      throw new Error(
        `Attachment ${quoted(attachment_id)} is no longer available — ask the user to drop it into Media.`,
      );
    }
    // Comes after the checks above, so an attachment that is in the project already, or has no
    // file, is answered without waiting.
    await call.whenWritable();
    const { id, type, width, height, ...asset } = await importMediaAsset(world, file, { name });
    // Without this note the next call would import the same file a second time.
    original.mediaId = id;
    return toolTextResult({ media_id: id, name: asset.name, type, width, height });
  },
};

export const getVideoFramesTool: Tool = {
  name: "get_video_frames",
  kind: "reads",
  description:
    "Study a move in a video that the user attached to the chat: every frame between two times on contact sheets of 12, each with its time, so that you can copy its timing and easing exactly. Keep the range short to see every frame.",
  inputSchema: objectSchema(
    {
      attachment_id: text(),
      start: number("seconds"),
      end: number("seconds"),
      max_frames: number("4–96, default 48"),
    },
    ["attachment_id", "start", "end"],
  ),
  async run(world, args) {
    const original = requireOriginal(args.attachment_id, "Ask the user to attach the video again.");
    const asset = assetOf(world, original);
    // The attached file goes first, and the project's copy is read only when there is none. A
    // failed read becomes null, so it ends in the error below with its advice.
    const file = original.file ?? (asset && (await readAssetFile(asset).catch(() => null)));
    if (!file) {
      throw new Error(
        `Attachment ${quoted(args.attachment_id)} is no longer available — ask the user to attach it again.`,
      );
    }
    const start = requireNumberArg(args.start, "start");
    const end = requireNumberArg(args.end, "end");
    const most = clamp(Math.round(optionalNumberArg(args.max_frames) ?? USUAL_FRAMES), ...MOST_FRAMES);
    const { velkVideoFrameSheets } = await import("../../chat/attachments/frame-sheets");
    const { sheets, times, fps, every } = await velkVideoFrameSheets(file, start, end, most);
    // `every` is the step between the frames taken: 12 times at a step of 3 are told as "every 3th
    // of 36", so the assistant knows that it has missed some.
    const part =
      every > 1
        ? `every ${every}th of ${times.length * every} — narrow the range for every frame`
        : "every frame";
    const result = toolTextResult(
      `${times.length} frames (${part}) at ${fps} fps, from ${times[0]} s to ${times.at(-1)} s, in ${sheets.length} sheet(s) of up to 12, left to right then down.`,
    );
    // The sheets follow the text in their own order, because the text explains how to read them.
    for (const { data, mediaType } of sheets)
      result.content.push({ type: "image", data, mimeType: mediaType });
    return result;
  },
};
