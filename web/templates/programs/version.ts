/** Of the text that stands for a template. Rises whenever the same template would be written with another one. */
export const TEMPLATE_CODEGEN_VERSION = 46;
