import { TastePage } from "@ai/taste/taste-page";
import { useNavigate } from "@solidjs/router";

/** The references and guides of assistants, for administrators. */
export default function TasteRoute() {
  const navigate = useNavigate();
  return <TastePage onLeave={() => navigate("/")} />;
}
