/*
 * Shows the general and the workspace's guidelines in a card within the transcript, with buttons
 * that open their folders. showGuidelines fetches both texts through `read` and hands them to
 * `panel`, which puts a hint in place of an empty one. Editing happens outside the app; nothing is
 * written here.
 */
import { inWords } from '../../../../base/data/shared/in-words';
import { errorMessage } from '../../../../base/data/shared/objects';
import { el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { revealPath } from '../../../../shell/ui/page/open-path';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { conversation } from '../conversations/conversation';
import { showLine, transcript } from '../transcript/message-list';
import { workspace } from '../workspace/workspace';

const FILE = 'LORWEN.md';

/** "/memory": what the user has told the agent about themselves and about the project, and the way to change it. */
export async function showGuidelines(): Promise<void> {
  showLine(`正在读取全局与工作区两份 ${FILE}...`);
  try {
    const folder = await bridge!.ipc.invoke('get-userdata-path');
    const { path } = workspace;
    // The file in the workspace's root goes before the one in .lorwen. As `read` gives '' for a
    // blank file too, a blank one in the root also lets the second be shown.
    const own = path ? (await read(path)) || (await read(`${path}/.lorwen`)) : '';
    transcript.append([panel(await read(folder), own, `${folder}/${FILE}`)]);
  } catch (error) {
    console.error('[Agent] /memory 引导失败:', error);
    // A call that rejects ends here: details go to the console, a worded reason into the
    // conversation.
    conversation.say('system', `读取 ${FILE} 失败：${inWords(errorMessage(error))}`);
  }
}

async function read(folder: string): Promise<string> {
  const answer = await bridge!.ipc.invoke('memory-bundle', { action: 'read', dirPath: folder });
  // An answer that isn't ok counts as no files, so the card shows its hint instead of an error.
  const files = answer.ok && 'files' in answer ? answer.files : [];
  return files.find(({ filename }) => filename === FILE)?.content.trim() ?? '';
}

function panel(general: string, own: string, generalFile: string): HTMLElement {
  // May name `element` before it is declared, because it runs on a click, when the card exists.
  const close = (): void => {
    element.remove();
    showToast('已关闭引导', 'info');
  };
  const element = el(
    'section',
    { class: 'card agent-guidelines' },
    el('p', {}, 'Lorwen的「行为准则」分两层，下面是当前内容。你可以用下方按钮打开文件夹手动编辑。'),
    el('h3', {}, `全局 ${FILE}（所有工作区共享，适合放身份/偏好/跨项目习惯）`),
    el('pre', {}, general || '（暂无全局准则。建议写入：你的身份、长期偏好、希望Lorwen怎么和你沟通）'),
    el('h3', {}, `工作区 ${FILE}（仅当前工作区，适合放项目专属规则）`),
    el('pre', {}, own || '（暂无工作区准则。建议写入：本项目的技术栈、编码规范、注意事项）'),
    el(
      'div',
      { class: 'agent-guidelines-actions' },
      textButton('打开全局文件夹', () => revealPath(generalFile)),
      textButton('打开工作区文件夹', revealOwn),
      textButton('关闭', close, 'btn-quiet'),
    ),
    el(
      'p',
      { class: 'hint' },
      `提示：全局 ${FILE} 是「我是谁、我要怎么被对待」，工作区 ${FILE} 是「这个项目要怎么做」。两者都留空时Lorwen用默认行为。`,
    ),
  );
  return element;
}

function revealOwn(): void {
  // The path is read at the click, so the button follows a change of workspace made after the card
  // was drawn.
  if (workspace.path) void revealPath(`${workspace.path}/${FILE}`);
  else showToast('请先选择工作区：点击上方徽章或输入 /workspace', 'warning');
}
