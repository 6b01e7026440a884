/** What tasks leave behind: the start doesn't need it, and looking at it doesn't need what tasks run on. */
export * from '../../tools/main/file-backups';
export { Archives } from './archives';
export { cleanupOldTimelineFiles } from './timeline';
