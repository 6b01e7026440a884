/*
 * Shows and edits what the sensitive-data guard looks for: detection rules and registered secret
 * entries, with a field to try them out. One request fills both lists and the switch. The two
 * forms go through `clearWhen`, which empties their fields and emits 'sensitive' after a
 * successful save, and the page answers that with a new load. A deletion loads the lists again by
 * itself.
 */
import { html, nothing, render } from 'lit-html';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { wordsIn } from '../../../base/data/shared/text';
import { byId, onClick } from '../../../base/dom/page/elements';
import { clearedWhen } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import type { SensitiveRule } from '../../../shell/bridge/shared/types';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { whileBusy } from '../../../shell/ui/page/busy';
import { showAlert, showConfirm } from '../../../shell/ui/page/dialogs';
import { keepFields } from '../../../shell/ui/page/kept-fields';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { changed, request, tellFailure } from './requests';

/**
 * Typed by the rule's decisions, so a decision added to the type won't compile until it has a word
 * here. One that still arrives unknown at run time is shown as it is.
 */
const SENS_DECISIONS: Readonly<Record<SensitiveRule['decision'], string>> = {
  mask: '遮蔽',
  deny: '拒发',
  ask: '询问',
  allow_plaintext: '放行',
};

/** What the built-in rules find, by their ids. */
const FOUND: Readonly<Record<string, string>> = {
  'sr-builtin-id-card': '如 110105 19491231 002X，中间有没有空格都算',
  'sr-builtin-phone': '如 138 1234 5678，带不带 +86 都算',
  'sr-builtin-bank-card': '如 6222 0212 3456 7890 123',
  'sr-builtin-email': '如 name@example.com',
  'sr-builtin-api-key': 'OpenAI、GitHub、AWS、Slack、npm 的密钥，还有私钥文件的内容',
};

const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`security-${name}`)!;

export async function loadSensitive(): Promise<void> {
  const rulesPlace = byId('security-sensitive-rules')!;
  try {
    // Everything comes in one answer. If it fails, the rules' place tells why, while the switch
    // and the entries stay as they were.
    const { enabled, rules, entries } = await request('security:sensitive-get-state');
    field('sensitive-enabled').checked = enabled;
    render(rules.map(ruleRow), rulesPlace);
    render(entries.length > 0 ? entries.map(entryRow) : emptyNote('暂无条目。'), byId('security-entries')!);
  } catch (error) {
    render(emptyNote(`加载失败：${errorMessage(error)}`), rulesPlace);
  }
}

function ruleRow({ id, name, capability, keywords = [], pattern, decision, enabled, source }: SensitiveRule) {
  const isBuiltin = source === 'builtin';
  // A rule without the field counts as enabled; only an explicit false turns it off.
  const isOn = enabled !== false;
  // A rule is described by its keywords or its pattern, but for an id in `FOUND` the row shows the
  // examples from there instead.
  const found = capability === 'keyword' ? keywords.join('、') : pattern;
  return html`<div class="list-row settings-entry">
    <div class="settings-entry-about">
      <div class="settings-entry-name">
        ${name || id}${isBuiltin ? '（内置）' : ''}
        <span class="tag">${SENS_DECISIONS[decision] ?? decision}</span>
        <span class="tag ${isOn ? 'success' : 'danger'}">${isOn ? '启用' : '停用'}</span>
      </div>
      ${FOUND[id] ? html`<p class="hint">${FOUND[id]}</p>` : html`<p class="hint security-pattern">${found}</p>`}
    </div>
    ${isBuiltin ? nothing : deleteButton(name || id, '删除该检测规则？', () => request('security:sensitive-delete-rule', id))}
  </div>`;
}

/**
 * `isIdle` marks an entry that can no longer be read. It stays in the list so that the user can
 * delete it and register it again.
 */
function entryRow({ id, name, isIdle }: { id: string; name: string; isIdle?: true }) {
  return html`<div class="list-row">
    <span class="grow">
      ${name}${isIdle ? html` <span class="tag danger">已经读不出来，不起作用了，请删掉重新登记</span>` : nothing}
    </span>
    ${deleteButton(name, '删除该敏感条目？', () => request('security:sensitive-delete-entry', id))}
  </div>`;
}

/**
 * Asks first, then runs `act`, then loads both lists again. `act` is a function and not a promise,
 * so nothing is sent before the user has agreed.
 */
function deleteButton(name: string, question: string, act: () => Promise<unknown>) {
  const press = async (): Promise<void> => {
    if (!(await showConfirm(question))) return;
    // A failure is told and ends here, so the lists are loaded in that case too and show what is
    // really stored.
    await act().catch((error) => tellFailure('删除失败', error));
    await loadSensitive();
  };
  return html`<button class="btn btn-sm btn-quiet btn-danger" type="button" aria-label=${nameInRow('删除', name)} @click=${() => void press()}>删除</button>`;
}

async function addRule(): Promise<void> {
  // A value of nothing but spaces counts as empty, as both are trimmed before the check.
  const [name, value] = [field('rule-name').value.trim(), field('rule-value').value.trim()];
  if (!name || !value) return void showAlert('规则名与内容必填');
  const isKeyword = field('rule-kind').value === 'keyword';
  // The id is made from the time in base 36; at 1000 milliseconds it would be 'sr-rs'. The rule
  // carries either `keywords` or `pattern`, depending on the chosen kind, and not both.
  const saved = request('security:sensitive-save-rule', {
    id: `sr-${Date.now().toString(36)}`,
    name,
    capability: isKeyword ? 'keyword' : 'regex',
    decision: field('rule-decision').value as SensitiveRule['decision'],
    enabled: true,
    source: 'user',
    ...(isKeyword ? { keywords: wordsIn(value) } : { pattern: value }),
  });
  await clearWhen(saved, '保存失败', ['rule-name', 'rule-value']);
}

/** What is typed meanwhile stays. */
async function clearWhen(saved: Promise<unknown>, failed: string, names: readonly string[]): Promise<void> {
  // Turns a rejection into false after telling it, so that waiting for the save doesn't throw and
  // a failed one leaves the fields filled.
  const isSaved = saved.then(
    () => true,
    (error) => {
      tellFailure(failed, error);
      return false;
    },
  );
  if (await clearedWhen(isSaved, names.map(field))) changed.emit('sensitive');
}

/** The only place where a secret leaves the page, and it never comes back. */
async function addEntry(): Promise<void> {
  // The name is trimmed but the secret isn't, since spaces at its ends may belong to it: '
  // hunter2' is sent with its space.
  const [name, plaintext] = [field('entry-name').value.trim(), field('entry-plaintext').value];
  if (!name || !plaintext) return void showAlert('名称与明文必填');
  await clearWhen(request('security:sensitive-save-entry', { name, plaintext }), '登记失败', [
    'entry-name',
    'entry-plaintext',
  ]);
}

async function preview(): Promise<void> {
  const text = field('preview-text').value;
  if (!text.trim()) return;
  // A failure becomes text as well, and takes the place of the result in the same box.
  const shown = await request('security:sensitive-preview', text).then(
    ({ preview }) => preview,
    (error) => `预览失败：${inWords(errorMessage(error))}`,
  );
  const box = byId('security-preview-result')!;
  box.hidden = false;
  box.textContent = shown;
}

export function bindSensitiveCard(): void {
  // The plain text of an entry is kept nowhere but behind the encryption of its list.
  keepFields('security-sensitive-card', [field('rule-name'), field('rule-value')]);
  onClick('security-preview', () => void preview());
  // Click and Enter share one function that is busy on the same button, so pressing Enter during a
  // save started by a click doesn't save twice.
  const bindForm = (button: string, lastField: string, add: () => Promise<void>): void => {
    const addOnce = (): unknown => whileBusy(byId(button)!, add);
    onClick(button, addOnce);
    onEnter(field(lastField), addOnce);
  };
  bindForm('security-rule-add', 'rule-value', addRule);
  bindForm('security-entry-add', 'entry-plaintext', addEntry);
}
