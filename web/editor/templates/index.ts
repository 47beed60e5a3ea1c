export { TemplateInsertPanel } from "./insert/panel";
export { TemplateInspector } from "./template-inspector";
