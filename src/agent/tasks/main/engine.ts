/** What tasks run on, read in one piece with the first of them. */
export { exportDiagnostics } from './diagnostics/export';
export { rewindFiles } from './rewind';
export { runTask } from './task-run';
