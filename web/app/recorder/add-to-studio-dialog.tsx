import type { ProjectChoice } from "@recorder/session";
import {
  Button,
  cn,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@ui/kit";
import { type JSX, Show } from "solid-js";
import { createProjectChoices, ProjectChooser } from "./project-chooser";

/** Asks where a finished recording or a screenshot goes. It is mounted while it asks. */
export function AddToStudioDialog(props: {
  kind: "recording" | "screenshot";
  /** Shown on top, so that one sees what one has. */
  preview?: JSX.Element;
  /** Stands beside the projects: what can still be done to a recording. */
  editor?: JSX.Element;
  /** Above the projects. */
  name?: JSX.Element;
  /** Other places to go to. */
  others?: JSX.Element;
  /** The project into which it was on its way already. */
  begunIn?: string | undefined;
  needsRender?: boolean;
  /** Something is under way that has to end first. */
  isBusy?: boolean;
  onClose(): void;
  onChoose(project: ProjectChoice | null): void;
}) {
  const projects = createProjectChoices(() => props.begunIn);
  const isScreenshot = () => props.kind === "screenshot";
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent
        class={cn("gap-0 overflow-hidden p-0", isScreenshot() ? "w-100" : "max-w-240")}
        showCloseButton={false}
      >
        <Show when={isScreenshot()}>
          <div class="relative aspect-video bg-black">{props.preview}</div>
        </Show>
        <div class={cn("flex min-h-0", isScreenshot() && "flex-col")}>
          <Show when={!isScreenshot()}>
            <div class="min-w-0 flex-1 border-r">{props.editor}</div>
          </Show>
          <div class={cn("flex min-h-0 flex-col", !isScreenshot() && "w-80 shrink-0")}>
            <DialogHeader class="px-4 pt-4">
              <DialogTitle>
                {isScreenshot() ? "Add screenshot to Studio" : "Add recording to Studio"}
              </DialogTitle>
              <DialogDescription>
                {isScreenshot()
                  ? "Choose a project. The screenshot arrives as an image layer."
                  : "Choose a project. The recording arrives as a screen recording layer, so you can still change its frame, cursor and zooms in Studio."}
                {props.needsRender && " It is prepared first, which takes a moment."}
              </DialogDescription>
            </DialogHeader>
            <Show when={!isScreenshot()}>
              <div class="px-4 pt-3">{props.name}</div>
            </Show>
            <ProjectChooser
              projects={projects}
              class={isScreenshot() ? "h-52" : "h-0 min-h-24 flex-1"}
              isBusy={props.isBusy}
              onTake={props.onChoose}
            />
          </div>
        </div>
        <DialogFooter class="border-t px-4 py-3">
          {props.others}
          <Button variant="secondary" onClick={() => props.onClose()}>
            {isScreenshot() ? "Discard" : "Cancel"}
          </Button>
          <Button disabled={props.isBusy} onClick={() => props.onChoose(projects.chosen())}>
            {props.needsRender ? "Render and add" : "Add to project"}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
