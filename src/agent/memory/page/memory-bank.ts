/*
 * Shows what the chat has kept of the user, memories and profile, and lets the user edit, delete,
 * clear or export it. renderMemoryBank draws everything from the store and runs again when the
 * stored memories change. `editing` decides which cards show a form, and holds each memory as it
 * was when the form opened. Saving compares that copy with the store, so a change made elsewhere
 * is joined in and not overwritten. Unsaved text is kept as a draft and comes back when the form
 * is opened again.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { DAY_MS, localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { withoutOpening } from '../../../chat/context/shared/daily-profile';
import { changedMemories } from '../../../chat/context/shared/memories';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import { Autosave } from '../../../shell/ui/page/autosave';
import { whileBusy } from '../../../shell/ui/page/busy';
import { askToDiscard, showConfirm } from '../../../shell/ui/page/dialogs';
import { offerFile } from '../../../shell/ui/page/downloads';
import { both } from '../../../shell/ui/page/edits';
import { findFormDraft, keepFormDraft } from '../../../shell/ui/page/form-drafts';
import { safeMarkdownNodes } from '../../../shell/ui/page/markdown';
import { CAME_BACK, JOINED } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { cardButton, emptyNote, tagRow } from './card-parts';
import { forgetMemory, memoryTime, newestFirst, storedMemories, typeLabel } from './memories';

/**
 * Checked at saving, after any joining, and not while the user types.
 */
const MAX_CONTENT = 500; // characters

/** Names what was changed in a memory and not saved. */
const DRAFT = 'memory-bank-list';
/** The memories whose text is open for changes, as they were then. */
const editing = new Map<string, MemoryEntry>();
/**
 * Started by typing in a form; writes down the drafts of all open ones.
 */
const autosave = new Autosave(keepDrafts);

const profile = (): string => Store.load('aiUserProfile', '');
const profileDay = (): string => dayName(Store.load('aiUserProfileMeta')?.lastUpdatedDate ?? '');

export function initMemoryBank(): void {
  onClick('memory-bank-export', exportMemories);
  onClick('memory-bank-clear', () => void clearMemories());
  // Changes made elsewhere, such as by the chat, show up without a reload.
  for (const key of ['aiMemories', 'aiTurningPoints'] as const) Store.on(key, renderMemoryBank);
}

/** What the chat has kept of the user. */
export function renderMemoryBank(): void {
  const list = byId('memory-bank-list');
  // The store can report a change while the list isn't on the page.
  if (!list) return;
  const stored = storedMemories();
  // One that others delete while it is being changed stays until the user is done.
  const lost = [...editing.values()].filter(({ id }) => !stored.some((memory) => memory.id === id));
  // Without the lost ones, a redraw would take away the field in which the user is typing.
  const memories = [...stored, ...lost];
  setText('memory-bank-stats', growthText(memories, Date.now()) + profileText());
  const isEmpty = memories.length === 0 && !profile();
  // A profile alone is enough to show the list. The ids as keys keep each form with its memory
  // when the order changes.
  render(isEmpty ? noMemories : [profileCard(), repeat(newestFirst(memories), ({ id }) => id, memoryCard)], list);
}

function growthText(memories: readonly MemoryEntry[], now: number): string {
  if (memories.length === 0) return '共 0 条记忆';
  // Memories without a time are left out, as a 0 would make the oldest one date from 1970.
  const times = memories.map((memory) => memory.created_at || 0).filter(Boolean);
  // Begun days count as whole ones: 2.5 days give 3, and a memory made just now gives 1. Without
  // any times it is 0.
  const days = times.length > 0 ? Math.max(1, Math.ceil((now - Math.min(...times)) / DAY_MS)) : 0;
  const recent = times.filter((time) => time >= now - 7 * DAY_MS).length;
  return `已陪伴你 ${days} 天 · 共 ${memories.length} 条记忆 · 最近 7 天新增 ${recent} 条`;
}

function profileText(): string {
  if (!profile()) return ' | 画像未生成';
  // An empty day gives '', so the part about the update falls away.
  return ` | 画像已生成${profileDay() && ` | 更新于 ${profileDay()}`}`;
}

const noMemories = emptyNote('暂无记忆', '多和Lorwen聊聊天，分享你的故事和想法，Lorwen会慢慢了解你');

function profileCard() {
  if (!profile()) return nothing;
  return html`<div class="memory-profile">
    <p class="memory-profile-title">✦ 综合画像${profileDay() && ` · ${profileDay()}`}</p>
    <div class="memory-profile-text">${safeMarkdownNodes(withoutOpening(profile()))}</div>
  </div>`;
}

function memoryCard(memory: MemoryEntry) {
  const { id, content, emotion_tags, created_at, updated_at } = memory;
  // Stored data may hold something other than a list here, which the row of tags couldn't draw.
  const tags = Array.isArray(emotion_tags) ? emotion_tags : [];
  return html`<div class="list-row memory-card" data-id=${id}>
    <div class="memory-card-head">
      <span class="tag">${typeLabel(memory)}</span>
      <span class="hint">${memoryTime(created_at)}${updated_at ? ' · 已编辑' : ''}</span>
      <span class="memory-card-buttons">
        ${cardButton('memory-card-edit', id, ['✎', '编辑这条记忆'], () => startMemoryCardEdit(id))}
        ${cardButton('memory-card-delete', id, ['✕', '删除这条记忆'], () => removeMemory(id))}
      </span>
    </div>
    ${editing.has(id) ? editForm(memory) : html`<p class="memory-card-content">${content}</p>`}
    ${tagRow(tags, 'gold')}
  </div>`;
}

/**
 * The content is just the text to begin with. Once the user has typed, the browser keeps the
 * field's value apart from it, so a redraw doesn't undo the typing.
 */
function editForm({ id, content }: MemoryEntry) {
  return html`<div class="memory-edit">
    <textarea
      class="input memory-edit-area"
      rows="3"
      aria-label="记忆内容"
      @input=${() => autosave.soon()}
    >${content}</textarea>
    <button
      class="btn btn-sm btn-primary memory-edit-save"
      type="button"
      @click=${(event: Event) => void whileBusy(event.currentTarget as HTMLElement, () => saveEdit(id))}
    >保存</button>
    <button class="btn btn-sm btn-quiet memory-edit-cancel" type="button" @click=${() => void cancelEdit(id)}>取消</button>
  </div>`;
}

/**
 * Ids come from stored data, so they are escaped before they go into the selector.
 */
const editArea = (id: string): HTMLTextAreaElement | null =>
  byId('memory-bank-list')!.querySelector(`[data-id="${CSS.escape(id)}"] textarea`);

export function startMemoryCardEdit(id: string): void {
  const memory = storedMemories().find((one) => one.id === id);
  if (editing.has(id) || !memory) return;
  const { typed, seen } = findFormDraft(DRAFT, id) ?? {};
  // With a draft, the copy takes the text the user saw when writing it, not today's. If that was
  // "A" and the store now has "C", saving notices the difference and joins the two.
  editing.set(id, { ...memory, content: String(seen?.content ?? memory.content) });
  // The field doesn't exist until this has drawn it; the draft and the cursor have to wait for
  // that.
  renderMemoryBank();
  const area = editArea(id);
  if (area && typed) area.value = String(typed.content);
  area?.focus();
  area?.setSelectionRange(area.value.length, area.value.length);
}

/**
 * Spaces at either end don't count as a change.
 */
const isChanged = ({ id, content }: MemoryEntry): boolean => editArea(id)?.value.trim() !== content.trim();

function keepDrafts(): void {
  for (const [id, memory] of editing) {
    const typed = { content: editArea(id)?.value };
    const seen = { content: memory.content };
    // For a text that is back to what it was, undefined is passed in place of a draft.
    keepFormDraft(DRAFT, id, isChanged(memory) ? { typed, seen } : undefined);
  }
}

function endEdit(id: string): void {
  // Has to come before the redraw, which would otherwise show the form again.
  editing.delete(id);
  keepFormDraft(DRAFT, id);
  renderMemoryBank();
}

async function cancelEdit(id: string): Promise<void> {
  const memory = editing.get(id);
  // Asks first only if something would be lost; if the user says no, the form stays open.
  if (memory && isChanged(memory) && !(await askToDiscard())) return;
  endEdit(id);
}

/** What can't be saved stays in its field. */
async function saveEdit(id: string): Promise<void> {
  const before = editing.get(id);
  const area = editArea(id);
  if (!area?.value.trim()) return showToast('记忆内容不能为空', 'error');
  if (!before || !isChanged(before)) return endEdit(id);
  // Read again at this moment, because the memory may have been changed or deleted since the form
  // opened. Undefined means deleted.
  const now = storedMemories().find((memory) => memory.id === id);
  const isOther = now !== undefined && now.content !== before.content;
  const content = isOther ? both('text', area.value.trim(), now.content) : area.value.trim();
  // The joined text goes into the field and the stored memory becomes the new copy to compare
  // with. If the save stops below, the next try starts from there and doesn't join the same change
  // twice.
  if (isOther) {
    area.value = content;
    editing.set(id, now);
  }
  const { length } = content;
  // Two texts that each fit can be too long once joined, so the joined one is measured. The user
  // can then shorten it in the field.
  if (length > MAX_CONTENT)
    return showToast(`一条记忆最多 ${MAX_CONTENT} 字，现在有 ${length} 字，删短一些再保存`, 'warning', 5000);
  // Fields other than the text come from the newest version, or from the copy if the memory has
  // been deleted.
  const changed = { ...(now ?? before), content, updated_at: Date.now() };
  const edited = changedMemories(Store.load, (memories) => memories.map((one) => (one.id === id ? changed : one)));
  // The map above finds nothing to change for a deleted memory, so that one is added again at the
  // end. If the store doesn't keep the change, the form stays open with its text.
  if (!(await keep(now ? edited : { aiMemories: [...edited.aiMemories, changed] }))) return;
  endEdit(id);
  showToast(isOther ? JOINED : now ? '记忆已更新' : CAME_BACK, 'success');
}

function removeMemory(id: string): void {
  // An open form would otherwise hold the card in the list as a lost one after the memory is
  // deleted.
  editing.delete(id);
  void forgetMemory(id);
  renderMemoryBank();
}

async function clearMemories(): Promise<void> {
  if (!(await showConfirm('确定要清除全部记忆和用户画像吗？AI 将失去对你的了解。', '清除记忆'))) return;
  // Memories, turning points and the profile with its data go in one call.
  const isKept = await keep({ aiMemories: [], aiTurningPoints: [], aiUserProfile: '', aiUserProfileMeta: {} });
  // Memories still being edited would come back into the empty list as lost ones.
  editing.clear();
  renderMemoryBank();
  if (isKept) showToast('记忆已全部清除', 'success');
}

async function exportMemories(): Promise<void> {
  const profileMeta = Store.load('aiUserProfileMeta', {});
  const text = JSON.stringify({ memories: storedMemories(), profile: profile(), profileMeta }, null, 2);
  // The day in the name tells exports of different days apart.
  const isSaved = await offerFile(`lorwen-memory-bank-${localDateStr()}.json`, text);
  showToast(isSaved ? '记忆导出成功' : '导出的文件没有存下来，再试一次吧', isSaved ? 'success' : 'warning');
}
