import { LibraryView } from "@library/view";
import { useNavigate } from "@solidjs/router";
import { AppMenu } from "../rail/app-menu";
import { studioRoute } from "../root/routes";

/** The media of all the account's projects, on a page of its own. */
export default function LibraryPage() {
  const navigate = useNavigate();
  return (
    <LibraryView
      page
      menu={<AppMenu />}
      onClose={() => {}}
      onOpenProject={(id) => navigate(studioRoute(id))}
      onShowSaved={() => navigate("/?tab=library")}
    />
  );
}
