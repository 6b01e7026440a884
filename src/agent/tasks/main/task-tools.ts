import { ListAppDataKeysTool, ReadAppDataTool } from '../../memory/main/app-data/read-app-data-tools';
import { WriteAppDataTool } from '../../memory/main/app-data/write-app-data-tool';
import { SaveMemoryTool } from '../../memory/main/workspace/save-memory-tool';
import { CreateSkillTool } from '../../skills/main/create-skill-tool';
import { SkillTool } from '../../skills/main/skill-tool';
import { ClaudeCodeTool } from '../../tools/code/main/claude/claude-code-tool';
import { DependencyTreeTool } from '../../tools/code/main/dependencies/dependency-tree-tool';
import { ErrorRecoveryTool } from '../../tools/code/main/error-recovery-tool';
import { GitDiffTool } from '../../tools/code/main/git/git-diff-tool';
import { GitStatusTool } from '../../tools/code/main/git/git-status-tool';
import { JsonQueryTool } from '../../tools/code/main/json/json-query-tool';
import { PackageInstallTool } from '../../tools/code/main/packages/package-install-tool';
import { CodeReviewTool } from '../../tools/code/main/review/code-review-tool';
import { TestRunnerTool } from '../../tools/code/main/tests/test-runner-tool';
import { DeleteTool } from '../../tools/files/main/delete-tool';
import { FileCompareTool } from '../../tools/files/main/file-compare-tool';
import { FileEditTool } from '../../tools/files/main/file-edit-tool';
import { FileListTool } from '../../tools/files/main/file-list-tool';
import { FileReadTool } from '../../tools/files/main/file-read-tool';
import { FileSearchTool } from '../../tools/files/main/file-search-tool';
import { FileStatTool } from '../../tools/files/main/file-stat-tool';
import { FileWriteTool } from '../../tools/files/main/file-write-tool';
import { GlobTool } from '../../tools/files/main/glob-tool';
import { GrepTool } from '../../tools/files/main/grep-tool';
import { MkdirTool } from '../../tools/files/main/mkdir-tool';
import { MoveTool } from '../../tools/files/main/move-tool';
import { SearchReplaceTool } from '../../tools/files/main/search-replace-tool';
import type { Tool } from '../../tools/main/tool';
import { BashTool } from '../../tools/shell/main/bash-tool';
import { AskUserTool } from '../../tools/task/main/ask-user-tool';
import { AutomationTool } from '../../tools/task/main/automation-tool';
import { PlanTool } from '../../tools/task/main/plan/plan-tool';
import { SubAgentTool } from '../../tools/task/main/sub-agent-tool';
import { HttpRequestTool } from '../../tools/web/main/http-request-tool';
import { WebFetchTool } from '../../tools/web/main/web-fetch-tool';
import { WebSearchTool } from '../../tools/web/main/web-search-tool';

/** The tools of a task that the user started, in the order in which the model sees them. */
export const TASK_TOOLS: readonly (new () => Tool)[] = [
  FileReadTool,
  FileWriteTool,
  FileListTool,
  FileSearchTool,
  BashTool,
  SkillTool,
  CreateSkillTool,
  WebSearchTool,
  WebFetchTool,
  FileEditTool,
  GlobTool,
  GrepTool,
  AskUserTool,
  ReadAppDataTool,
  ListAppDataKeysTool,
  WriteAppDataTool,
  MkdirTool,
  MoveTool,
  FileStatTool,
  DeleteTool,
  GitStatusTool,
  JsonQueryTool,
  HttpRequestTool,
  GitDiffTool,
  TestRunnerTool,
  PackageInstallTool,
  SubAgentTool,
  PlanTool,
  ErrorRecoveryTool,
  CodeReviewTool,
  SearchReplaceTool,
  DependencyTreeTool,
  FileCompareTool,
  SaveMemoryTool,
  AutomationTool,
  ClaudeCodeTool,
];
