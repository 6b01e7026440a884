/** What tasks run on, read in one piece with the first of them. */
export { keptTasks, rewindFiles } from '../../loop/main/rewind';
export { summarizeTalk } from '../../loop/main/talk-summary';
export { exportDiagnostics } from './diagnostics/export';
export { runTask } from './task-run';
