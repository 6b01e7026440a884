/*
 * Edits the file, command and network rules, each category as a section with rows that are saved
 * or reset by themselves. `loadRules` fills the sections from the main process or from a kept
 * draft, and `draw` renders all of them from that state. An edit changes its row in place, marks
 * the section as touched, has the draft kept and asks anew what the rules cover. Saves and resets
 * run through one queue, because all categories share one revision number. When a save meets a
 * conflict, the stored rules are loaded again and the typed rows are joined to them.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { inWords } from '../../../base/data/shared/in-words';
import { KeyedQueue } from '../../../base/data/shared/keyed-queue';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId } from '../../../base/dom/page/elements';
import type { DescribedRule, RuleCategory, RuleDraft, SecurityRule } from '../../../shell/bridge/shared/types';
import { Autosave } from '../../../shell/ui/page/autosave';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { findFormDraft, keepFormDraft } from '../../../shell/ui/page/form-drafts';
import { changed, Refusal, request, tellFailure } from './requests';

const RULE_CATS: readonly { category: RuleCategory; label: string; hint: string }[] = [
  { category: 'file', label: '文件规则', hint: '匹配器：路径 glob（~/Documents/**、**/.env*）' },
  { category: 'command', label: '命令规则', hint: '匹配器：命令前缀（git push --force*、docker*）' },
  { category: 'network', label: '网络规则', hint: '匹配器：域名（*.corp.example，含子域）' },
];

/** A row as it stands in the editor. */
type Row = Pick<SecurityRule, 'matcher' | 'action' | 'enabled'> & {
  /**
   * 'any' stands for a rule without `op`: `loadRules` puts it in and `ruleOf` takes it out again.
   */
  op: string;
  note: string;
  /** Stands here as it was typed or picked, not as it was loaded. */
  isOwn?: boolean;
  /** What the rule covers now, or why it covers nothing. */
  about?: DescribedRule | null;
};

interface Section {
  rows: Row[];
  isCustomized: boolean;
  /** Has changes that aren't saved. */
  isTouched: boolean;
  isSaving: boolean;
}

const sections = new Map<RuleCategory, Section>();
/**
 * Goes along with each save, so that the main process can refuse one that is based on outdated
 * rules.
 */
let rulesRevision = 0;
/** One change after the other: each is made to what the one before has left. */
const changes = new KeyedQueue();
/**
 * The single key '' puts all categories into one line. `ask` must read `rulesRevision` when it
 * runs, not when it is queued: with two quick saves at revision 5, the first may bring back 6, and
 * the second then sends 6 instead of conflicting with the first.
 */
const change = (ask: () => Promise<{ revision: number }>): Promise<void> =>
  changes.run('', async () => {
    rulesRevision = (await ask()).revision;
  });
/**
 * Keeps the ids apart when several rules are made within the same millisecond.
 */
let ruleIdSeq = 0;

const place = (): HTMLElement => byId('security-rules')!;

/** Names what was typed and not saved, by category. */
const DRAFT = 'security-rules';
/**
 * Keeps drafts on the page's side; the rules themselves are stored only by `save`.
 */
const autosave = new Autosave(keepDrafts);

function keepDrafts(): void {
  for (const [category, { rows, isTouched }] of sections) {
    // `about` is left out because it is an answer to the rules as they stood; it is asked for
    // again after loading.
    const typed = { rows: rows.map(({ about: _, ...row }) => row) };
    keepFormDraft(DRAFT, category, isTouched ? { typed, seen: {} } : undefined);
  }
}

/** Whether something typed or picked waits to be saved, also from before the last restart. */
export const holdsTypedRules = (): boolean =>
  RULE_CATS.some(({ category }) => sections.get(category)?.isTouched ?? findFormDraft(DRAFT, category) !== undefined);

/**
 * Both have to go: a section still touched would have its draft written again, and a draft left
 * behind would be taken up by the next load. The rows on display change only with that load.
 */
export function dropTypedRules(): void {
  for (const section of sections.values()) section.isTouched = false;
  for (const { category } of RULE_CATS) keepFormDraft(DRAFT, category);
}

/** `kept`: what was typed into other categories, and isn't saved yet, stays. */
export async function loadRules({ kept = false } = {}): Promise<void> {
  try {
    const { rules, revision } = await request('security:get-rules');
    rulesRevision = revision || 0;
    // Nothing in this loop waits, so every category has its section before `draw` or an answer to
    // `describe` needs it.
    for (const { category } of RULE_CATS) {
      const { isTouched = false, isSaving = false } = sections.get(category) ?? {};
      // A section that is being saved isn't touched any more, but its rows may not be in the
      // loaded rules yet.
      if (kept && (isTouched || isSaving)) continue;
      const { customized = false, rules: stored = [] } = rules[category] ?? {};
      // A draft goes before the stored rules and leaves the section touched, so typed rows return
      // after a restart as unsaved.
      const draft = findFormDraft(DRAFT, category)?.typed.rows as Row[] | undefined;
      const rows: Row[] =
        draft?.map((row) => ({ ...row })) ??
        stored.map(({ matcher, op = 'any', action, note = '', enabled }) => {
          // A rule that doesn't say whether it is enabled counts as enabled.
          return { matcher, op, action, note, enabled: enabled !== false };
        });
      sections.set(category, { rows, isCustomized: customized, isTouched: draft !== undefined, isSaving: false });
      void describe(category);
    }
    draw();
  } catch (error) {
    render(html`<p class="hint">规则加载失败：${inWords(errorMessage(error))}</p>`, place());
  }
}

/** All of a category: what stands in front comes first. */
async function describe(category: RuleCategory): Promise<void> {
  const draftsOf = ({ rows }: Section): RuleDraft[] =>
    rows.map(({ matcher, op, action, enabled }) => ({ matcher, op: op as RuleDraft['op'], action, enabled }));
  const section = sections.get(category)!;
  // A copy of what was asked, to compare with the rows once the answer is there. The note isn't
  // part of it, so typing one doesn't make the answer void.
  const asked = draftsOf(section);
  const answer = await request('security:describe-rules', category, asked).catch(() => null);
  // What has changed since is asked for by itself.
  if (!answer || JSON.stringify(draftsOf(section)) !== JSON.stringify(asked)) return;
  // Answers belong to rows by position alone, which holds only because the rows were found
  // unchanged just above.
  for (const [at, row] of section.rows.entries()) row.about = answer.rules[at];
  draw();
}

function draw(): void {
  render(RULE_CATS.map(sectionView), place());
}

function sectionView({ category, label, hint }: (typeof RULE_CATS)[number]) {
  const section = sections.get(category)!;
  const add = (): void => {
    section.rows.push({ matcher: '', op: 'any', action: 'ask', note: '', enabled: true, isOwn: true });
    // Has to draw at once: the input that gets the focus below exists only after that.
    touch(section, true);
    const rows = place().querySelectorAll(`[data-rules="${category}"] .security-rule`);
    rows[rows.length - 1]?.querySelector('input')?.focus();
  };
  return html`<section class="security-part" data-rules=${category}>
    <div class="card-head">
      <h3>
        ${label}<span class="hint">${hint}</span>
        ${section.isCustomized ? html`<span class="tag warning">已定制（预设升级不再自动覆盖）</span>` : nothing}
      </h3>
      <button class="btn btn-sm btn-quiet" type="button" @click=${() => void reset(category)}>恢复预设</button>
    </div>
    ${repeat(
      section.rows,
      (row) => row,
      (row) => rowView(category, section, row),
    )}
    <div class="settings-actions">
      <button class="btn btn-sm" type="button" @click=${add}>＋ 添加规则</button>
      <button
        class="btn btn-sm ${section.isTouched || section.isSaving ? 'btn-primary' : ''}"
        type="button"
        aria-disabled=${section.isSaving}
        @click=${() => void save(category)}
      >
        ${section.isSaving ? '保存中…' : `保存${label}`}
      </button>
    </div>
  </section>`;
}

function rowView(category: RuleCategory, section: Section, row: Row) {
  const edit = (field: keyof Row) => (event: Event) => {
    const input = event.target as HTMLInputElement;
    // `isOwn` lets `joinRules` find this row again if the save meets a conflict.
    Object.assign(row, { [field]: input.type === 'checkbox' ? input.checked : input.value, isOwn: true });
    touch(section);
    // A note has no say in what a rule covers.
    if (field !== 'note') void describe(category);
  };
  const remove = (): void => {
    section.rows = section.rows.filter((other) => other !== row);
    touch(section, true);
    // A rule in front can affect what the later ones cover, so the rest is described anew.
    void describe(category);
  };
  // `live`: writing into a field while an input method composes there would end the composition.
  return html`<div class="security-rule">
    <span>
      <input class="input" placeholder="匹配器" aria-label="匹配器" .value=${live(row.matcher)} @input=${edit('matcher')} />
      ${
        category === 'file'
          ? html`<select class="input" aria-label="操作" .value=${live(row.op)} @change=${edit('op')}>
            <option value="any">任意</option>
            <option>read</option>
            <option>write</option>
            <option>delete</option>
          </select>`
          : nothing
      }
      <select class="input" aria-label="动作" .value=${live(row.action)} @change=${edit('action')}>
        <option value="deny">拒绝</option>
        <option value="ask">询问</option>
        <option value="allow">放行</option>
      </select>
    </span>
    <span>
      <input class="input" placeholder="备注（可选）" aria-label="备注" .value=${live(row.note)} @input=${edit('note')} />
      <label><input type="checkbox" .checked=${live(row.enabled)} @change=${edit('enabled')} /> 启用</label>
      <button class="btn btn-sm btn-quiet btn-danger" type="button" @click=${remove}>删除</button>
    </span>
    ${row.about ? html`<p class="hint ${row.about.isFault ? 'fault' : ''}">${row.about.text}</p>` : nothing}
  </div>`;
}

/** With the first change, the button that saves it comes forward. */
function touch(section: Section, isMoved = false): void {
  // Further typing needs no drawing, since the field already shows it. Added, removed or joined
  // rows do, hence `isMoved`.
  const wasTouched = section.isTouched;
  section.isTouched = true;
  autosave.soon();
  if (isMoved || !wasTouched) draw();
}

/**
 * Rows don't keep the id they were loaded with, so each save gives every rule of the category a
 * new one.
 */
function ruleOf({ matcher, op, action, note, enabled }: Row): SecurityRule {
  return {
    id: `r-${Date.now().toString(36)}-${++ruleIdSeq}`,
    matcher: matcher.trim(),
    ...(op !== 'any' && { op: op as SecurityRule['op'] }),
    action,
    ...(note.trim() && { note: note.trim() }),
    enabled,
    source: 'user',
  };
}

async function save(category: RuleCategory): Promise<void> {
  const section = sections.get(category)!;
  // A second click during a save does nothing; the button is marked as disabled by ARIA only and
  // still gets clicks.
  if (section.isSaving) return;
  section.isSaving = true;
  // What is typed from now on isn't part of it.
  section.isTouched = false;
  draw();
  // Rows without a matcher aren't sent but stay in the editor.
  const rules = section.rows.filter(({ matcher }) => matcher.trim()).map(ruleOf);
  try {
    await change(() => request('security:save-rules', { category, rules, expectedRevision: rulesRevision }));
    // Removes the draft of what was saved. If something was typed meanwhile, the section is
    // touched again and its draft is kept instead.
    keepDrafts();
    changed.emit('rules');
  } catch (error) {
    // Nothing was stored, so the rows count as unsaved again.
    section.isTouched = true;
    tellFailure('保存失败', error);
    if (error instanceof Refusal && error.isConflict) await joinRules(category);
  } finally {
    section.isSaving = false;
    draw();
  }
}

/** The rules were changed elsewhere: what was typed here takes the place of the same rule, or stands below, to be saved with them. */
async function joinRules(category: RuleCategory): Promise<void> {
  // Holds on to the old section, because `loadRules` puts a new one in its place.
  const typed = sections.get(category)!;
  // With either flag set, `loadRules` would skip this category, and with its draft still there it
  // would load that instead of the stored rules. Hence the order: clear the flags, drop the draft,
  // then load. Other categories with unsaved rows stay as they are.
  typed.isTouched = typed.isSaving = false;
  keepDrafts();
  await loadRules({ kept: true });
  const own = typed.rows.filter(({ isOwn }) => isOwn);
  if (own.length === 0) return;
  const section = sections.get(category)!;
  // The same rule means the same matcher and operation; action, note and state may differ. If
  // `docker*` was set to deny here and is stored as allow, the typed row takes its position; a
  // typed `npm*` that isn't stored goes to the end.
  const isSame = (one: Row) => (other: Row) => one.matcher === other.matcher && one.op === other.op;
  const added = own.filter((row) => !section.rows.some(isSame(row)));
  section.rows = [...section.rows.map((row) => own.find(isSame(row)) ?? row), ...added];
  touch(section, true);
}

async function reset(category: RuleCategory): Promise<void> {
  if (!(await showConfirm('恢复该类别为内置预设？当前自定义规则将被替换。'))) return;
  try {
    await change(() => request('security:reset-rules', category));
    // Cleared before 'rules' is emitted, so that a reload which spares touched sections takes in
    // the preset here.
    sections.get(category)!.isTouched = false;
    keepDrafts();
    changed.emit('rules');
  } catch (error) {
    tellFailure('重置失败', error);
  }
}
