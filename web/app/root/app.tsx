/*
 * Mounts the project page, loaded on demand, at the single route "/".
 */
import { Route, Router } from "@solidjs/router";
import { lazy } from "solid-js";

const ProjectPage = lazy(() => import("../studio/project-page"));

export function App() {
  return (
    <Router>
      <Route path="/" component={ProjectPage} />
    </Router>
  );
}
