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
