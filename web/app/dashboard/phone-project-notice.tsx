/*
 * Tells somebody on a phone how to go on with a project on a computer. Everything hangs on whether
 * the project is known to lie on this phone alone: if so, the dialog says that it can't be opened
 * elsewhere and offers no link; otherwise it explains signing in and offers to share the project's
 * address. The caller decides when it is mounted and takes it away on close.
 */
import { APP_IDENTITY } from "@ground/settings";
import { currentUser } from "@service/session";
import { Button, Dialog, DialogContent, DialogDescription, DialogTitle } from "@ui/kit";
import { Show } from "solid-js";
import { pictureClass } from "../projects/card";
import { type DashboardProject, type DashboardProjectSource, editedText } from "../projects/project-list";
import { ProjectThumbnail } from "../projects/project-thumbnail";
import { studioRoute } from "../root/routes";
import { shareCurrentLink } from "../root/share-link";

const { name } = APP_IDENTITY;

/** What a phone shows of a project: how to go on with it on a computer. */
export default function PhoneProjectNotice(props: {
  project: DashboardProject;
  source: DashboardProjectSource;
  offline: boolean;
  onClose: () => void;
}) {
  // Offline, a project without a cloud mark may still be in the account, so the notice doesn't
  // claim that it is only here. Cloud false and offline false gives true; cloud false and offline
  // true gives false.
  const isOnlyHere = () => !props.project.cloud && !props.offline;
  // The shared address is made absolute with this page's origin, because a bare route would mean
  // nothing on another device.
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent data-velk-phone-project showCloseButton={false}>
        <span class={pictureClass}>
          <ProjectThumbnail
            project={props.project}
            ownerId={currentUser()?.id ?? null}
            source={props.source}
          />
        </span>
        <div>
          <DialogTitle>{props.project.name}</DialogTitle>
          <DialogDescription>
            {isOnlyHere() ? "Only on this phone" : editedText(props.project)}
          </DialogDescription>
        </div>
        <section class="rounded-lg bg-muted p-3 text-sm leading-5">
          <h3 class="font-medium">Continue on your computer</h3>
          <p class="text-muted-foreground">
            {isOnlyHere()
              ? "Studio needs a bigger screen, and this project is only saved on this phone, so it can't open on a computer."
              : `Studio needs a bigger screen. Sign in to ${name} in your browser or in the desktop application and this project is right there.`}
          </p>
        </section>
        <Show when={!isOnlyHere()}>
          <Button
            class="h-11 text-sm"
            onClick={() =>
              shareCurrentLink(
                props.project.name,
                new URL(studioRoute(props.project.id), location.origin).href,
              )
            }
          >
            Send this project to my computer
          </Button>
        </Show>
        <Button variant="secondary" class="h-11 text-sm" onClick={() => props.onClose()}>
          Done
        </Button>
      </DialogContent>
    </Dialog>
  );
}
