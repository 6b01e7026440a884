const MAX_LENGTH = 300;

/** What a model says before it does something, and what it tells others to do. */
const OWN_PLAN =
  /(?:^|[\s，,。；;！!])(?:那|好的?，?)?(?:我(?:先|来|这就|马上|现在|去|会|再)|接下来|下面我|现在开始|让我|正在)|稍[等候]|等我|[:：…]\s*$|\b(?:let me|I['’]ll|I will|I am going to)\b/i;
const FOR_USER = /[你您](?:可以|需要|先|自己)?[^。？！\n]{0,12}(?:运行|执行|输入)/;
const CLAIM = /^[ \t#*]*={2,}[ \t]*任务完成/m;

/**
 * Whether a reply without calls may stand in the place of the work. The words don't decide it: the model is asked once more,
 * and says so if that was all. `hasCalled`: the task has used its tools before.
 */
export function mayOnlyAnnounce(reply: string, hasCalled: boolean): boolean {
  const text = reply.trim();
  if (/[?？]$/.test(text)) return false;
  if (!hasCalled && (CLAIM.test(text) || FOR_USER.test(text))) return true;
  return text.length <= MAX_LENGTH && !CLAIM.test(text) && OWN_PLAN.test(text);
}
