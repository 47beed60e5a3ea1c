import { frameReference, referencedFrameKey } from "./template-media";

/** Copied templates that still have to be pointed at what was copied with them. */
const cloneJobs = new Set<Promise<unknown>>();

export function trackTemplateClone<T>(job: Promise<T>): Promise<T> {
  cloneJobs.add(job);
  const done = () => void cloneJobs.delete(job);
  job.then(done, done);
  return job;
}

/** Runs `work` once the copies under way have settled: undo must not take back half of one, and each is one step. */
export function afterTemplateClones(work: () => void): void {
  // What waited before may have copied again.
  if (cloneJobs.size) void Promise.allSettled(cloneJobs).then(() => afterTemplateClones(work));
  else work();
}

/** What a template shows: its list of images, and parameters of some families that name one more. */
interface TemplateImages {
  params: Readonly<Record<string, unknown>>;
  images: readonly string[];
}

function collectFrameKeys(value: unknown, found: string[]): string[] {
  const key = referencedFrameKey(value);
  if (key !== null) found.push(key);
  else if (typeof value === "object" && value !== null)
    for (const item of Object.values(value)) collectFrameKeys(item, found);
  return found;
}

const known = new WeakMap<TemplateImages, readonly string[]>();

/** The keys of the frames that a template shows. */
export function templateImageKeys(template: TemplateImages): readonly string[] {
  let keys = known.get(template);
  if (!keys) known.set(template, (keys = collectFrameKeys([template.images, template.params], [])));
  return keys;
}

/** The images of a template with the frames among them exchanged for others. */
export function remapTemplateImages(
  { images, params }: TemplateImages,
  keys: ReadonlyMap<string, string>,
): TemplateImages {
  const remap = <T>(value: T): T => {
    const mapped = keys.get(referencedFrameKey(value) ?? "");
    if (mapped !== undefined) return frameReference(mapped) as T;
    if (Array.isArray(value)) return value.map(remap) as T;
    if (typeof value !== "object" || value === null) return value;
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, remap(item)])) as T;
  };
  return { images: remap(images), params: remap(params) };
}
