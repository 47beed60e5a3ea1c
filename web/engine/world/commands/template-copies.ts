import { frameReference, referencedFrameKey } from "./template-media";

/** Copied templates that still have to be pointed at what was copied with them. */
const cloneJobs = new Set<Promise<unknown>>();

export function trackTemplateClone<T>(job: Promise<T>): Promise<T> {
  cloneJobs.add(job);
  const done = () => void cloneJobs.delete(job);
  job.then(done, done);
  return job;
}

/** Runs `work` once the copies under way have settled: undo must not take back half of one. */
export function afterTemplateClones(work: () => void): void {
  if (cloneJobs.size) void Promise.allSettled(cloneJobs).then(work);
  else work();
}

/** What a template shows: its list of images, and parameters that hold one more each. */
interface TemplateImages {
  params: Readonly<Record<string, unknown>>;
  images: readonly string[];
}
const IMAGE_PARAMS = ["storyAvatar", "postFace1Asset", "postFace2Asset", "postFace3Asset"];

/** The keys of the frames that a template shows. */
export const templateImageKeys = ({ images, params }: TemplateImages): string[] =>
  [...images, ...IMAGE_PARAMS.map((name) => params[name])].flatMap(
    (image) => referencedFrameKey(image) ?? [],
  );

/** The images of a template with the frames among them exchanged for others. */
export function remapTemplateImages(
  { images, params }: TemplateImages,
  keys: ReadonlyMap<string, string>,
): TemplateImages {
  const remap = <T>(image: T): T | string => {
    const mapped = keys.get(referencedFrameKey(image) ?? "");
    return mapped === undefined ? image : frameReference(mapped);
  };
  const held = IMAGE_PARAMS.filter((name) => name in params).map((name) => [name, remap(params[name])]);
  return { images: images.map(remap), params: { ...params, ...Object.fromEntries(held) } };
}
