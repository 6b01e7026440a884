import type { DataReplacement } from '../../../store/shared/records';

export interface UpdateOffer {
  version: string;
  releaseDate: string;
  releaseNotes: string;
} // ISO time; "" without notes
export interface BackupFileInfo {
  name: string;
  date: string;
  size: number;
  sizeStr: string;
  lost: string[];
} // bytes; "1.5 KB"; keys whose file was lost since, and is in here
/** A replacement of all data that was cut off. */
export interface TakenBack {
  name: DataReplacement['name'];
  /** Whether the data from before are there again. */
  isWhole: boolean;
}
export interface FileEntry {
  name: string;
  isDirectory: boolean;
  path: string;
} // folders first; names that begin with "." are left out
export interface OpenDialogOptions {
  properties?: string[];
  title?: string;
  filters?: { name: string; extensions: string[] }[];
} // without properties: files and folders, a folder becomes a trusted workspace
