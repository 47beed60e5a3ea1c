export { TemplatesPanel } from "./insert/panel";
export { TemplateSections } from "./template-sections";
