/*
 * Asks in a small box whether a note found in a workspace should be acted on, and sends the answer
 * over the bridge. All calls share one box and one `shown`, so a newer note replaces the one on
 * display.
 */
import { html, render } from 'lit-html';
import { visibleLines, visibleName } from '../../../base/data/shared/visible-text';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { FoundNote } from '../../../shell/bridge/shared/types';
import { holdPresses } from '../../../shell/ui/page/presses';
import { showToast } from '../../../shell/ui/page/toast';

const box = document.createElement('aside');
box.className = 'note-question';
box.setAttribute('aria-label', '工作区里的笺');
let shown: FoundNote | undefined;

/** Stands beside the user's work and takes no key from it: a yes has to be meant. */
export function askAboutNote(note: FoundNote): void {
  // The same note already on display is left alone. After an answer the box is detached, so the
  // same note can be asked about again.
  if (box.isConnected && shown?.id === note.id && shown.workspace === note.workspace) return;
  shown = note;
  // "C:\work\demo\" ends in an empty part, which findLast skips to give "demo". A bare "/" has no
  // parts, so the whole path is used.
  const folder = note.workspace.split(/[/\\]/).findLast(Boolean) ?? note.workspace;
  // Takes the box away before waiting, so one question can't be answered twice. Without a bridge,
  // `success` is undefined and the warning appears.
  const answer = async (isYes: boolean): Promise<void> => {
    box.remove();
    const { success } = (await bridge?.ipc.invoke('note-answer', note.workspace, note.id, isYes)) ?? {};
    if (!success) showToast('这张笺刚刚又改过了，稍后会再问你', 'warning');
    else if (isYes) showToast('好，这就照着做');
  };
  render(
    html`<h2 class="note-question-title">这个文件夹里有一张笺，要照着做吗？</h2>
      <p class="hint" title=${note.workspace}>${visibleName(folder)} · jian.md</p>
      <pre class="note-question-text" tabindex="0">${visibleLines(note.text.trim()).join('\n') || '（空）'}</pre>
      <p class="hint">不是你写的，就别让我照着做。</p>
      <div class="modal-actions">
        <button class="btn" type="button" @click=${() => answer(false)}>不用</button>
        <button class="btn btn-primary" type="button" @click=${() => answer(true)}>照着做</button>
      </div>`,
    box,
  );
  document.body.append(box);
  // It may have taken the place of a text that was read, right before the press.
  holdPresses(box);
}
