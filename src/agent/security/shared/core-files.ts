/**
 * Core files of a project, at the top of the workspace, and in any folder what decides which programs git starts. For paths
 * from there, with "/" between the names.
 */
export const CRITICAL_PATTERNS =
  /^(?:\.envrc|main\.js|preload\.js|package\.json)$|(?:^|\/)\.git(?:\/config|\/hooks(?:\/.*)?)?\/?$/i;
