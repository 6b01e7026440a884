import type { DataArea } from '../../../shell/store/shared/records';

/** What the chat may read as long as the user has not chosen: the settings tick exactly these. */
export const DEFAULT_PERMISSIONS: readonly DataArea[] = [
  'diary',
  'tasks',
  'finance',
  'study',
  'stickynotes',
  'weather',
  'workspace',
];
