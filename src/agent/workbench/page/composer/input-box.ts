/*
 * Sets up the agent's input box: the composer, the slash menu, and the queues of quotes and
 * pictures. What the user has typed and attached is handled as one `TaskContent`: `typedContent`
 * reads it without removing it, `clearSent` removes what went out, and `giveContentBack` returns
 * what did not. `initInputBox` must run before these, because it creates the objects they read.
 */
import { byId, onClick } from '../../../../base/dom/page/elements';
import { giveBack, setBoxText } from '../../../../shell/ui/page/conversation/box-text';
import { Composer, type ComposerOptions } from '../../../../shell/ui/page/conversation/composer';
import { Quotes } from '../../../../shell/ui/page/conversation/quotes';
import type { TaskContent } from '../tasks/task';
import { workspace } from '../workspace/workspace';
import { initPictures, pictures } from './pictures';
import { SlashMenu } from './slash-menu';

const WITHOUT_FOLDER = ['先选好文件夹，再告诉我要做什么'];
const PLACEHOLDERS = [
  '截图直接粘贴进来发给我，我也能看图',
  '输入 / 可以看到快捷命令，比如 /compact 压缩对话',
  '对话太长了就打 /compact，给我腾点空间',
  '代码审查、整理文件、写文档——直接派活就行',
  '我跑偏了的话，随时按 Esc 让我停下',
  '打 /skills 看看技能库里装了哪些技能',
  '复杂任务直接说目标，我会自己拆步骤',
  'Shift+Enter 换行，Enter 发送任务',
  '任务中断了别担心，下次可以从断点继续',
  '输入 /workspace 可以快速切换工作区',
  '写到一半的任务描述，切换会话也不会丢',
] as const;

/**
 * Unset until `initInputBox` has run, so importers may use it inside functions but not while their
 * module loads.
 */
export let composer: Composer;
export let quotes: Quotes;

export function initInputBox({ act, action }: Pick<ComposerOptions, 'act' | 'action'>): void {
  const box = byId('agent-input', HTMLTextAreaElement)!;
  const menu = new SlashMenu(box);
  composer = new Composer(box, {
    button: byId('agent-send-btn', HTMLButtonElement)!,
    act,
    action,
    draft: 'agentInputDraft',
    // A getter, so that each read sees whether a folder is chosen by then.
    get placeholders() {
      return workspace.path ? PLACEHOLDERS : WITHOUT_FOLDER;
    },
    remarksBar: byId('agent-interrupt-bar')!,
    // The menu is asked first. true tells the composer that the key is used up, so Enter picks a
    // row instead of sending.
    onKey(event) {
      const isForMenu = menu.onKey(event);
      if (isForMenu) {
        event.preventDefault();
        // Its Escape must not go on to stop the task.
        event.stopPropagation();
      }
      return isForMenu;
    },
  });
  const showAction = (): void => composer.showAction();
  quotes = new Quotes(byId('agent-quote-queue')!, box, showAction);
  initPictures(box, showAction);
  onClick('agent-slash-btn', () => {
    box.focus();
    // Inserts at the start of the selection and replaces nothing; 'end' puts the cursor behind the
    // slash.
    box.setRangeText('/', box.selectionStart, box.selectionStart, 'end');
    // `setRangeText` fires no input event of its own. This one is untrusted, which makes the menu
    // close, so `follow` has to come after it.
    box.dispatchEvent(new Event('input', { bubbles: true }));
    menu.follow();
  });
}

/** What would go out now. It stays where it is until `clearSent`. */
export function typedContent(): TaskContent {
  return { text: composer.text, pictures: pictures.items, quotes: quotes.items };
}

/** Takes away what went out; what came meanwhile stays. */
export function clearSent({ text, pictures: sentPictures, quotes: sentQuotes }: TaskContent): void {
  const { box } = composer;
  const typed = box.value.trim();
  // With "fix it" sent and "fix it and test" in the box, "and test" stays. If the beginning was
  // edited meanwhile, the whole text stays.
  if (text && typed.startsWith(text)) setBoxText(box, typed.slice(text.length).trimStart());
  // Compared by identity: an equal picture added again after sending is another object and is
  // kept.
  pictures.items = pictures.items.filter((picture) => !sentPictures.includes(picture));
  quotes.items = quotes.items.filter((quote) => !sentQuotes.includes(quote));
  composer.saveDraft();
}

/** What didn't go out comes behind what stands there. */
export function giveContentBack({ text, pictures: returned, quotes: returnedQuotes }: TaskContent): void {
  if (text) giveBack(composer.box, text);
  pictures.add(...returned);
  quotes.add(...returnedQuotes);
}
