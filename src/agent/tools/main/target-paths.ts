export type FileOperation = 'read' | 'write' | 'delete';

/** A file or folder that a call touches. */
export interface TargetPath {
  /** Absolute. */
  path: string;
  operation: FileOperation;
  /** Lies in a folder that is deleted or moved as a whole: locked and kept like any other, but judged with its folder. */
  withFolder?: true;
}
