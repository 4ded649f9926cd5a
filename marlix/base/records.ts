/** A raw payload or any other dictionary of unknown content. */
export type Dict = { [key: string]: any };
