/** The editor: an infinite canvas with its panels around it. */
export default function ProjectPage() {
  return <canvas class="block h-screen w-screen" aria-label="Canvas" />;
}
