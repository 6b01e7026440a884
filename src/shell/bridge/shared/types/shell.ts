import type { DataReplacement } from '../../../store/shared/records';

export interface UpdateOffer {
  version: string;
  releaseDate: string; // ISO time
  releaseNotes: string; // "" without notes
}
export interface BackupFileInfo {
  name: string;
  date: string;
  time: string; // "09:30"; "" where it isn't known
  size: number; // bytes
  sizeStr: string; // "1.5 KB"
  lost: string[]; // keys whose file was lost since, and is in here
}
/** Why something could not be replaced. */
export interface Refusal {
  /** Names keys, or what features keep beside the store; empty: nothing in particular. */
  what: string[];
  /** Begins with the system's name for it, if it has one. */
  reason: string;
  /** All other data are replaced nevertheless; else nothing has changed. */
  othersReplaced: boolean;
}
/** A replacement of all data that was cut off. */
export interface TakenBack {
  name: DataReplacement['name'];
  /** Whether the data from before are there again. */
  isWhole: boolean;
}
/** Lists have the folders first, and leave out names that begin with ".". */
export interface FileEntry {
  name: string;
  isDirectory: boolean;
  path: string;
}
export interface OpenDialogOptions {
  properties?: string[]; // absent: files and folders, a folder becomes a trusted workspace
  title?: string;
  filters?: { name: string; extensions: string[] }[];
}
