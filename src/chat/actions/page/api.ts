export interface ChatAction {
  type: string;
  [field: string]: unknown;
} // fields by type
