/** A write that a reply proposes. The fields depend on the type and come from a model: read them with care. */
export interface ChatAction {
  type: string;
  [field: string]: unknown;
}
