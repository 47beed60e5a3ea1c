/** Changes when templates that could not be imported before can be, so that everybody's are looked at again. */
export const IMPORT_CONVERTER_VERSION = "2";
