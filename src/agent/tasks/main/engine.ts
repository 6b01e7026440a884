/** What the start doesn't need of the agent, read in one piece at its first use. */
export * from '../../tools/main/file-backups';
export { Archives } from './archives';
export { exportDiagnostics } from './diagnostics/export';
export { rewindFiles } from './rewind';
export { runTask } from './task-run';
export { cleanupOldTimelineFiles } from './timeline';
