/*
 * Turns the text of chat messages into something kept elsewhere: the clipboard, a task with a
 * reminder, or sticky notes. Apart from copying, each action opens a form prefilled from the text,
 * and the form's `onConfirm` writes through `modules`. These writes run inside `keeping`, and
 * `praised` waits for its `kept` promise before it shows a success toast. `titleOf` supplies the
 * prefilled titles and task texts, which also stand in when the user empties a field.
 */
import { html } from 'lit-html';
import { addDays, localDateStr, localDayAndTime } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import { copyText } from '../../../base/dom/page/clipboard';
import { MORNING } from '../../../life/memo/shared/due-tasks';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { wordsOf } from '../../../shell/ui/shared/emphasis';
import { splitQuoteBlockFromText } from '../../../shell/ui/shared/quote-block';
import { showFormDialog } from './form-dialog';

const TITLE_LENGTH = 30;
const TASK_LENGTH = 100;

/** How a message begins: without Markdown's marks, and without what its user quotes. */
function titleOf(text: string, max: number): string {
  // A message that is nothing but a quote leaves an empty rest, so the whole text is used instead
  // of an empty title.
  const said = splitQuoteBlockFromText(text)?.rest.trim() || text;
  // Line breaks are folded before the cut, so `max` applies to the single line: "买菜 \n\n 做饭"
  // becomes "买菜 做饭".
  return cutText(
    wordsOf(said)
      .trim()
      .replace(/\s*\n\s*/g, ' '),
    max,
  );
}

export async function copyMessage(content: string): Promise<void> {
  if (await copyText(content)) showToast('已复制');
  else showToast('复制失败，请手动选中复制', 'error');
}

export function remindFromMessage(content: string): void {
  const text = titleOf(content, TASK_LENGTH);
  // Fixed when the form opens; an emptied date field falls back to this same day, even after
  // midnight.
  const tomorrow = localDateStr(addDays(new Date(), 1));
  showFormDialog({
    title: '添加任务提醒',
    body: html`<label class="field"><span>任务内容</span><input class="input" name="text" .value=${text} /></label>
      <label class="field"><span>截止日期</span><input class="input" type="text" data-holds="date" data-due autocomplete="off" name="date" .value=${tomorrow} /></label>
      <label class="field"><span>时间（不填就是早上 9 点）</span><input class="input" type="text" data-holds="time" autocomplete="off" name="time" /></label>`,
    async onConfirm(values) {
      const { time } = values;
      const date = values.date || tomorrow;
      // Compared as strings, which follows time only while both sides share one zero-padded form,
      // day first. The current minute itself counts as past.
      if (`${date} ${time || MORNING}` <= localDayAndTime(new Date())) {
        showToast('这个时间已经过去了，换个晚一点的吧', 'warning');
        return false;
      }
      // `time` goes on as entered, perhaps empty: `MORNING` serves only the check above.
      const { answer, kept } = keeping(() => modules.addTask?.(values.text?.trim() || text, 'daily', date, time));
      if (answer) return praised(kept, '已添加任务提醒');
      showToast('任务没有加上，请再试一次', 'error');
      return false;
    },
  });
}

/**
 * Hands `kept` on to the dialog either way; when it is false, no praise is shown.
 */
async function praised(kept: Promise<boolean>, praise: string): Promise<boolean> {
  if (await kept) showToast(praise);
  return kept;
}

/**
 * One `keeping` call spans all the notes, so a single promise answers for the whole batch.
 */
function addNotes(notes: readonly [title: string, content: string][]): Promise<boolean> {
  return keeping(() => notes.map(([title, content]) => modules.addStickyNote?.(title, content, 'yellow'))).kept;
}

export function stickyFromMessage(content: string): void {
  const title = titleOf(content, TITLE_LENGTH);
  showFormDialog({
    title: '添加为便利贴',
    body: html`<label class="field"><span>标题</span><input class="input" name="title" .value=${title} /></label>`,
    onConfirm(values) {
      return praised(addNotes([[values.title?.trim() || title, content]]), '已添加为便利贴');
    },
  });
}

export function exportAsSticky(messages: readonly ChatMessage[]): void {
  const count = messages.length;
  const title = titleOf(messages[0]?.content ?? '', TITLE_LENGTH);
  showFormDialog({
    title: `导出为便利贴（${count} 条）`,
    body: html`<fieldset class="ai-export-forms">
        <legend>导出方式</legend>
        <label class="tile"><input type="radio" name="form" value="one" checked /><span>合并为一张便利贴</span></label>
        <label class="tile"><input type="radio" name="form" value="each" /><span>每条消息一张便利贴（${count} 张）</span></label>
      </fieldset>
      <label class="field ai-export-title"><span>标题</span><input class="input" name="title" .value=${title} /></label>`,
    onConfirm(values) {
      if (values.form === 'each') {
        // The title field plays no part here: each note is named after its own message.
        const notes = messages.map(({ content }): [string, string] => [titleOf(content, TITLE_LENGTH), content]);
        return praised(addNotes(notes), `已导出 ${count} 张便利贴`);
      }
      const lines = messages.map(({ role, content }) => `${role === 'user' ? '我' : 'Lorwen'}：${content}`);
      return praised(addNotes([[values.title?.trim() || title, lines.join('\n\n')]]), '已导出为一张便利贴');
    },
  });
}
