/*
 * Shows one skill in a dialog from which it can be used, hidden, edited or deleted. Editing goes
 * through a `RecordForm`: `showEditSkillModal` sets `edited`, the form reads it through `find`,
 * and `save` hands the form `store`, which sends the change to the main process. After a
 * successful edit or deletion `followSkill` is told the name first, then `reloadSkills` has the
 * lists drawn anew. `initSkillEditor` has to run once, or the editor's button and keys do nothing.
 */
import { html, nothing, render } from 'lit-html';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import type { Field } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { SkillRecord } from '../../../shell/bridge/shared/types';
import { whileBusy } from '../../../shell/ui/page/busy';
import { suggestText } from '../../../shell/ui/page/conversation/box-text';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { dismissAll } from '../../../shell/ui/page/outside';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { tagsOf } from '../shared/skill-list';
import { followSkill, hideSkill } from './hidden';
import { reloadSkills } from './skills';

const detail = new Dialog('skill-detail-modal');

/** Puts a sentence into the Agent's box, for the user to complete. */
export function startTask(text: string): void {
  dismissAll();
  const box = byId('agent-input', HTMLTextAreaElement);
  if (box) suggestText(box, text);
}

const hintOf = ({ name, source }: SkillRecord): string =>
  source === 'external'
    ? `这是外部生态技能（只读，管理需到它所在的目录）。在对话中说「用${name}技能」或斜杠输入 /${name} 即可使用。`
    : `Agent 会在合适的时候自动使用这个技能，你也可以在对话中说「用${name}技能」来手动触发。`;

/** One skill, and what can be done with it. Only those of the user's own library can be changed. */
export function showSkillDetail(skill: SkillRecord): void {
  const { name, description, source, sourceLabel, tags } = skill;
  // Closes the details first, so that the editor or the conversation doesn't come up behind them.
  const closing = (act: () => void) => (): void => {
    detail.close();
    act();
  };
  // Not wrapped in `closing`: the dialog stays during the confirmation and goes only after a
  // success. The button is taken from the event at once, since `currentTarget` is null after the
  // dispatch.
  const remove = ({ currentTarget }: Event): unknown =>
    whileBusy(currentTarget as HTMLElement, () => deleteSkill(name));
  // Deleting and editing are offered for this source alone; hiding and using are there for every
  // skill.
  const isOwn = source === 'lorwen-global';
  render(
    html`<div class="modal-head">
        <h2 id="skill-detail-title" class="modal-title">${name}</h2>
        <span class="tag">${sourceLabel}</span>
        <button data-close class="icon-btn" type="button" title="关闭" aria-label="关闭">
          <svg class="icon"><use href="#i-x"></use></svg>
        </button>
      </div>
      <p class="skill-text">${description || '暂无描述'}</p>
      <p class="skill-all-tags">${tagsOf(tags).map((tag) => html`<span class="tag">${tag}</span>`)}</p>
      <p class="hint">${hintOf(skill)}</p>
      <div class="modal-actions">
        ${isOwn ? html`<button class="btn btn-quiet btn-danger" type="button" @click=${remove}>删除</button>` : nothing}
        <button class="btn btn-quiet" type="button" @click=${closing(() => hideSkill(name))}>隐藏</button>
        ${isOwn ? html`<button class="btn" type="button" @click=${closing(() => showEditSkillModal(skill))}>编辑</button>` : nothing}
        <button class="btn btn-primary" type="button" @click=${closing(() => startTask(`用「${name}」技能完成：`))}>
          在对话中使用此技能
        </button>
      </div>`,
    detail.element.querySelector<HTMLElement>('.modal-content')!,
  );
  // Looked up after `render`, because the button doesn't exist before.
  detail.open(detail.element.querySelector<HTMLElement>('.btn-primary'));
}

/**
 * Declining, a refusal and an exception all leave the detail dialog open, so the user can try
 * again.
 */
async function deleteSkill(name: string): Promise<void> {
  if (!(await showConfirm(`确定要删除技能「${name}」吗？本地文件将被永久删除。`, '删除技能'))) return;
  try {
    const answer = await bridge!.ipc.invoke('agent-delete-skill', name);
    if (!answer.success) return showToast(`删除失败：${answer.error}`, 'error');
    detail.close();
    followSkill(name);
    void reloadSkills();
    showToast(`已删除技能「${name}」`);
  } catch (error) {
    showToast(`删除出错：${errorMessage(error)}`, 'error');
  }
}

const FIELDS = ['name', 'description', 'tags'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const field = (id: keyof Texts): Field => byId(`skill-edit-${id}`) as HTMLInputElement;
/**
 * Has to be set before `form.open`, as `find` returns whatever is in here.
 */
let edited: SkillRecord | undefined;

const form = new RecordForm<SkillRecord, Texts>({
  id: 'skill-edit-modal',
  keys: [],
  find: () => edited,
  first: () => field('name'),
  // Tags are edited as one text: ['a', 'b'] is shown as "a, b", and `store` splits it again with
  // `tagsOf`.
  show: (skill) => ({
    name: skill!.name,
    description: skill!.description ?? '',
    tags: tagsOf(skill!.tags).join(', '),
  }),
  ...plainFields(FIELDS, field),
});

function showEditSkillModal(skill: SkillRecord): void {
  edited = skill;
  void form.open(skill.name);
}

/**
 * Resolves to whether the change was saved; failures are told in a toast and give false instead of
 * throwing. If only the name was changed, from "a" to "b", just `oldName: 'a'` and `newName: 'b'`
 * are sent.
 */
async function store({ id: oldName, values, changes }: Edit<SkillRecord, Texts>): Promise<boolean> {
  const { name, description, tags } = values;
  const change = {
    oldName,
    newName: name.trim(),
    // In the file a description may have lines, and a tag a comma: what nobody has touched keeps them.
    ...('description' in changes && { description: description.trim() }),
    ...('tags' in changes && { tags: tagsOf(tags) }),
  };
  try {
    const answer = await bridge!.ipc.invoke('agent-edit-skill', change);
    // Follows the name in the answer, not the one typed, so what is kept under the old name goes
    // to the one reported as saved.
    if (answer.success) followSkill(oldName, answer.newName);
    else showToast(`保存失败：${answer.error}`, 'error');
    return answer.success;
  } catch (error) {
    showToast(`保存出错：${errorMessage(error)}`, 'error');
    return false;
  }
}

async function save(): Promise<void> {
  // Spaces alone count as empty, matching the `trim` in `store`.
  if (!field('name').value.trim()) return showToast('技能名称不能为空', 'warning');
  if (await form.save(store, '技能已更新')) void reloadSkills();
}

export function initSkillEditor(): void {
  onClick('skill-edit-save', save);
  // The description is left out: Enter doesn't save from there.
  for (const id of ['name', 'tags'] as const) onEnter(field(id), () => void save());
}
