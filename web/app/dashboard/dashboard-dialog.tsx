/*
 * Shows the project grid in a dialog that is open for as long as it is mounted. It keeps no open
 * state of its own: every way to close it ends in taking the dashboard parameter out of the
 * address.
 */
import { useNavigate, useSearchParams } from "@solidjs/router";
import { Icon } from "@ui/icons";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { ProjectGrid } from "./project-grid";

/** All projects above the open one, which stays as it is until another is chosen. */
export default function DashboardDialog() {
  const [, setQuery] = useSearchParams();
  // An undefined value drops the parameter. Replacing the history entry keeps the back button from
  // bringing the closed dialog up again.
  const close = () => setQuery({ dashboard: undefined }, { replace: true, scroll: false });
  return (
    <Dialog open onOpenChange={(open) => !open && close()} preventScroll={false}>
      <DialogContent showCloseButton={false} class="h-150 max-w-220 gap-0 overflow-clip p-0">
        <ProjectsDialogPanel onClose={close} />
      </DialogContent>
    </Dialog>
  );
}

function ProjectsDialogPanel(props: { onClose: () => void }) {
  const navigate = useNavigate();
  return (
    <>
      <header class="flex h-12 shrink-0 items-center gap-1 border-b pr-2 pl-4">
        <Icon name="velk-logo-large" class="size-5 p-0" />
        <DialogTitle class="ml-1 flex-1">Projects</DialogTitle>
        <Button variant="ghost" onClick={() => navigate("/")}>
          <Icon name="project" />
          Go to dashboard
        </Button>
        <CloseButton onClick={() => props.onClose()} />
      </header>
      <div class="min-h-0 flex-1 overflow-y-auto px-6 py-5">
        <ProjectGrid />
      </div>
    </>
  );
}
