import { isRecord } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { failure, type ToolResult, toolClass } from '../../main/tool';

const MAX_TODO_ITEMS = 50;
/**
 * Typed as unknown so that `includes` accepts a status that hasn't been checked yet.
 */
const TODO_STATUSES: readonly unknown[] = ['pending', 'in_progress', 'completed'];

interface TodoItem {
  content: string;
  status: 'pending' | 'in_progress' | 'completed';
  /** Shown while the step is in progress. */
  activeForm: string;
}

const DESCRIPTION = `创建或更新当前任务的计划，用户会看到一张实时的进度卡片。
【何时用】要做的事有三件以上时：动手前就列出来，边做边更新。
【何时不用】只有一两件事，哪怕要调用好几次工具。
【用法】每次都给出完整的最新列表，哪怕只改了一项的状态。状态有 pending（未开始）、in_progress（进行中，同时只有一项）、completed（已完成）。每一项有两段文字：content 是要做的事，activeForm 是进行中时的说法，如“正在分析日志文件”。
【注意】开始一步之前先标为 in_progress，做完马上标为 completed，不要攒到最后一起标；最后一步也要标为 completed，计划才算收尾。`;

/** Publishes the agent's plan: the page draws its card from the arguments of the newest call. */
export const TodoWriteTool = toolClass({
  name: 'todo_write',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      todos: {
        type: 'array',
        items: { type: 'object' },
        description:
          '完整的最新列表，会替换上一次的。每项为 {content, status: "pending"|"in_progress"|"completed", activeForm}',
      },
    },
    required: ['todos'],
  },
  // The cast holds only because `validateTodoList` has looked at each item; `buildTodoResult`
  // calls `trim` without a check of its own.
  implementation: ({ todos }) => {
    const error = validateTodoList(todos);
    return error ? failure(error) : buildTodoResult(todos as TodoItem[]);
  },
});

/**
 * Gives the first fault in words for the model, or null. Positions count from 1: a null at index 1
 * is reported as item 2.
 */
function validateTodoList(todos: readonly unknown[]): string | null {
  if (todos.length === 0) return 'todo 列表不能为空。若所有任务已完成，把全部项标为 completed 再提交；不要提交空列表';
  if (todos.length > MAX_TODO_ITEMS)
    return `todo 列表过长（${todos.length} 项，上限 ${MAX_TODO_ITEMS} 项），请合并精简后重试`;
  for (const [i, item] of todos.entries()) {
    const error = errorOf(item);
    if (error) return `todos 第 ${i + 1} 项${error}`;
  }
  return null;
}

/**
 * The record check has to come first, as the others read fields. Texts of blanks alone count as
 * missing, and the status must match exactly, also in its case.
 */
function errorOf(item: unknown): string | null {
  if (!isRecord(item)) return '必须是对象 {content, status, activeForm}';
  if (!trimmed(item.content)) return '缺少 content（任务描述，非空字符串）';
  if (!trimmed(item.activeForm)) return '缺少 activeForm（进行中展示文案，非空字符串）';
  if (TODO_STATUSES.includes(item.status)) return null;
  return `状态非法：status 必须是 [${TODO_STATUSES.join(', ')}] 之一，收到 ${JSON.stringify(item.status)}`;
}

/**
 * Copies just the three known fields, so anything else that a model adds, such as an `id`, is
 * dropped.
 */
function buildTodoResult(items: readonly TodoItem[]): ToolResult {
  const todos = items.map(({ content, status, activeForm }) => {
    return { content: content.trim(), status, activeForm: activeForm.trim() };
  });
  const count = (wanted: TodoItem['status']): number => todos.filter(({ status }) => status === wanted).length;
  const [total, completed, inProgress] = [todos.length, count('completed'), count('in_progress')];
  // More than one step in progress is accepted with a hint. It goes into `message` and `data`
  // alike, and is null when there is nothing to say.
  const warning =
    inProgress > 1
      ? `注意：当前有 ${inProgress} 项任务同时标记为 in_progress。建议一次只专注一项：完成当前项并标为 completed 后，再把下一项标为 in_progress。`
      : null;
  return {
    success: true,
    data: { todos, total, completed, inProgress, warning },
    message: `任务计划已更新：${completed}/${total} 项完成${warning ? `（${warning}）` : ''}`,
  };
}
