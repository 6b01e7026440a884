import { randomText } from '../../../../base/data/shared/ids';
import type { AgentProcessEntry } from '../../../../shell/store/shared/records';
import { withQuotes } from '../../../../shell/ui/page/conversation/quotes';
import { showToast } from '../../../../shell/ui/page/toast';
import { conversation } from '../conversations/conversation';
import { changeSession } from '../conversations/sessions';
import { workspace } from '../workspace/workspace';
import { beginWaiting, storeTask } from './entries';
import { goesOnWith, goOnWith, type Interrupted, interruptedOf, readArchive } from './interrupted';
import { lastTask } from './last-task';
import { describePictures } from './pictures';
import { taskOfReturned, withdrawPrompt } from './returned-prompt';
import { runTask } from './run-task';
import { tasks } from './running-tasks';
import { askedText, Task, type TaskContent } from './task';

interface StartOptions {
  /** A task that has waited stands in the conversation already. */
  waiting?: AgentProcessEntry;
  /** Goes on with this one, whatever the text says. */
  restores?: Interrupted;
  /** Never goes on with an earlier one. */
  isAnew?: boolean;
}

/**
 * The one way in which tasks begin. The box isn't touched: whoever took the content from there empties it once this gives
 * true. false: refused, and the user was told; the content is to be given back.
 */
export async function startTask(content: TaskContent, options: StartOptions = {}): Promise<boolean> {
  const earlier = options.restores ?? (options.waiting || options.isAnew ? null : earlierTask(content.text));
  if (earlier?.workspace) workspace.path = earlier.workspace;
  if (!workspace.path) {
    showToast('请先选择工作区：点击上方徽章或输入 /workspace', 'warning');
    return false;
  }
  tasks.isPreparing = true;
  try {
    const description = await describePictures(content.pictures);
    if (description === null) return false;
    const archive = earlier && (await readArchive(earlier.id, conversation.id));
    begin(content, description, options, earlier, archive);
    return true;
  } finally {
    tasks.isPreparing = false;
  }
}

/** The unfinished task that a text means: that of its own prompt, of the card on the page, or the last one. */
function earlierTask(text: string): Interrupted | null {
  const last = lastTask.state && interruptedOf(lastTask.state);
  const meant = [lastTask.offered, last].find((task) => task && goesOnWith(text, task));
  return taskOfReturned(text) ?? meant ?? null;
}

function begin(
  content: TaskContent,
  description: string,
  { waiting, restores }: StartOptions,
  earlier: Interrupted | null,
  archive: Awaited<ReturnType<typeof readArchive>>,
): void {
  const behind = description && `\n\n${description}`;
  const shown = withQuotes(askedText(content), content.quotes);
  const asked = shown + behind;
  const { whole, request } = earlier
    ? goOnWith(earlier, archive, content, asked)
    : { whole: asked, request: { prompt: asked } };
  const id = earlier?.id ?? `msg_${Date.now()}_${randomText(6)}`;
  const about = { prompt: whole, messageId: id };
  const pictures = content.pictures.map(({ dataUrl }) => dataUrl);
  const record = waiting
    ? beginWaiting(waiting, about)
    : storeTask({ content: asked, displayContent: shown, pictures }, about);
  const task = new Task({
    ...{ id, content, record, conversation: conversation.id, workspace: workspace.path!, isRestored: !!restores },
    steps: archive ? [] : earlier?.steps,
  });
  if (!waiting) lastTask.drop();
  withdrawPrompt(id);
  changeSession(conversation.id, { lastActiveAt: new Date().toISOString() });
  tasks.add(task);
  const images = description ? [] : content.pictures.map(({ dataUrl, mediaType }) => ({ dataUrl, mediaType }));
  void runTask(task, { ...request, images });
}
