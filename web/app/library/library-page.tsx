import { LibraryView } from "@library/view";
import { useNavigate } from "@solidjs/router";
import { studioRoute } from "../root/routes";
import { LibraryAppMenu } from "./app-menu";

/** The media of all the account's projects, on a page of its own. */
export default function LibraryPage() {
  const navigate = useNavigate();
  return (
    <LibraryView
      page
      menu={<LibraryAppMenu />}
      onClose={() => {}}
      onOpenProject={(id) => navigate(studioRoute(id))}
    />
  );
}
