/*
 * Draws one place in the gallery, choosing by the kind of its item between a finished output, a
 * failure and work still going on. The wall uses tileRatio to work out the size before any picture
 * has loaded, so the box needn't change when one arrives. Pending work shows a state text and the
 * eta if there is one; a failure shows its message and offers to delete the job or, where
 * possible, to make it again.
 */
import type { PixelSize } from "@contracts/generation";
import { Icon } from "@ui/icons";
import { Button, Spinner, userFacingErrorMessage } from "@ui/kit";
import { Show } from "solid-js";
import { jobAspectNumber } from "../drafts";
import type { GenerationJob } from "../jobs/record";
import { useCreationActions } from "./actions";
import { type GalleryItem, jobTool } from "./groups";
import { OutputTile } from "./output-tile";

const STATE_TEXTS = { preparing: "Getting ready", submitting: "Queued" } as const;
const TOOL_TEXTS = {
  upscale: "Enhancing",
  rembg: "Cutting out",
  relight: "Relighting",
  expand: "Expanding",
} as const;

function stateText(job: GenerationJob): string {
  // The status comes before the tool: an upscale job reads Queued while it is submitting and
  // Enhancing afterwards, and a job without a tool reads Creating.
  if (job.status === "preparing" || job.status === "submitting") return STATE_TEXTS[job.status];
  const tool = jobTool(job);
  return tool ? TOOL_TEXTS[tool] : "Creating";
}

const PendingTile = (props: { job: GenerationJob; eta?: string | undefined }) => (
  <div role="status" class="absolute inset-0 flex animate-pulse items-end bg-muted p-2">
    <Spinner />
    <span class="py-1">{stateText(props.job)}</span>
    <span class="py-1 pl-1.5 text-muted-foreground">{props.eta}</span>
  </div>
);

function FailedTile(props: { job: GenerationJob }) {
  const actions = useCreationActions();
  // Compared with false, so a job that says nothing about its request can be repeated; otherwise
  // only Delete is offered.
  const canRepeat = () => props.job.status !== "unavailable" && props.job.requestAvailable !== false;
  return (
    <div role="alert" class="absolute inset-0 flex flex-col justify-end gap-1 overflow-hidden bg-muted p-3">
      <Icon name="alert-warning" class="-ml-1 text-destructive-text" />
      <span class="line-clamp-3" title={props.job.error}>
        {userFacingErrorMessage(props.job.error || "This couldn’t be made.")}
      </span>
      <div class="mt-2 flex flex-wrap gap-2">
        <Show when={canRepeat()}>
          <Button
            data-press-once
            variant="secondary"
            disabled={actions.busy()}
            onClick={() => actions.recreate(props.job)}
          >
            Recreate
          </Button>
        </Show>
        <Button variant="ghost" onClick={() => actions.remove(props.job)}>
          Delete
        </Button>
      </div>
    </div>
  );
}

/** The shape of a tile, as width divided by height. What failed has words to show instead of a picture. */
export function tileRatio(item: GalleryItem): number {
  if (item.kind === "output") return jobAspectNumber(item.job, item.output);
  const ratio = jobAspectNumber(item.job);
  // Caps wide shapes so that the text has height: at a width of 240, 16:9 would be 135 high, while
  // 4:3 makes it 180.
  return item.kind === "failed" ? Math.min(ratio, 4 / 3) : ratio;
}

/** A place on the wall, which has its picture's shape from the beginning. */
export function GalleryTile(props: {
  item: GalleryItem;
  size: PixelSize;
  /** Whether it says who made it. */
  named: boolean;
  eta?: string | undefined;
}) {
  // Read once, so a tile keeps its item and a change of kind needs a new tile; size, named and eta
  // stay reactive.
  const { item } = props;
  return (
    <div
      data-creation={item.key}
      class="relative shrink-0 overflow-hidden rounded-lg bg-muted"
      style={{ width: `${props.size.width}px`, height: `${props.size.height}px` }}
    >
      {item.kind === "output" ? (
        <OutputTile job={item.job} output={item.output} named={props.named} />
      ) : item.kind === "failed" ? (
        <FailedTile job={item.job} />
      ) : (
        <PendingTile job={item.job} eta={props.eta} />
      )}
    </div>
  );
}
