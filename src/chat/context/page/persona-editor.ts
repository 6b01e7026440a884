import { errorMessage } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import { type Say, setStatus } from '../../../shell/settings/page/status-line';
import { Autosave } from '../../../shell/ui/page/autosave';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { DEFAULT_PERSONA } from '../shared/persona';
import { getEffectivePersonaText, isPersonaReadable, loadPersonaFile, setPersonaText } from './persona';

const say: Say = (state, text) => setStatus(byId('persona-template-status'), state, text);
const editor = (): HTMLTextAreaElement | null => byId('persona-template-editor', HTMLTextAreaElement);

/** The file as the editor has shown it; null before that. */
let seen: string | null = null;
const autosave = new Autosave(saveTyped);

/** The card "人格模板". */
export function initPersonaEditor(): void {
  const field = editor();
  if (!field) return;
  onTyped(field, () => autosave.soon());
  field.addEventListener('blur', () => autosave.flush());
  onClick('persona-template-reset', () => void restoreDefault());
  // The file may have been edited by hand while the user was there.
  window.addEventListener('focus', () => field.offsetParent && void fillPersonaEditor());
  void fillPersonaEditor();
}

/** Shows the file as it is now. A text that the user has changed stays: what is new in the file joins it when it is saved. */
export async function fillPersonaEditor(): Promise<void> {
  const field = editor();
  if (!field) return;
  await loadPersonaFile(true);
  if (seen !== null && field.value.trim() !== seen) return;
  field.disabled = !isPersonaReadable();
  if (field.disabled) {
    field.value = '';
    seen = null;
    field.placeholder = '人格文件 persona.md 现在读不出来，内容没有动过。';
  } else if (getEffectivePersonaText() !== seen) fillWith(field, getEffectivePersonaText());
}

function fillWith(field: HTMLTextAreaElement, text: string): void {
  seen = text;
  field.disabled = false;
  field.placeholder = '';
  field.value = text;
}

let saves: Promise<void> = Promise.resolve();

/** One save after the other: each has to know what the one before has left in the file. */
function inTurn(save: () => Promise<void>): void {
  saves = saves.then(save);
}

function saveTyped(): void {
  inTurn(async () => {
    const field = editor();
    if (field && seen !== null && field.value.trim() !== seen) await save(field.value, '已保存', '保存失败', seen);
  });
}

async function restoreDefault(): Promise<void> {
  const field = editor();
  if (!field || !(await showConfirm('恢复默认人格？你自定义的人格内容将被覆盖。', '恢复默认'))) return;
  autosave.cancel();
  inTurn(async () => {
    if (await save(DEFAULT_PERSONA, '已恢复默认', '恢复失败')) fillWith(field, DEFAULT_PERSONA);
  });
}

async function save(text: string, done: string, failed: string, known?: string): Promise<boolean> {
  if (!bridge) return false;
  try {
    const answer = await bridge.ipc.invoke('persona-save', text, known);
    if (answer.ok) keepInStep(text.trim(), answer.added);
    const joined = '已保存。persona.md 刚才也被改过，那边新写的放在了最后';
    say(answer.ok ? 'success' : 'error', answer.ok ? (answer.added ? joined : done) : answer.error || failed);
    return answer.ok;
  } catch (error) {
    say('error', `${failed}：${errorMessage(error) || '未知错误'}`);
    return false;
  }
}

/** The user may have typed on since: what the file had besides goes below that. */
function keepInStep(text: string, added?: string): void {
  const below = added ? `\n\n${added}` : '';
  seen = text + below;
  setPersonaText(seen);
  const field = editor();
  if (!field || !below) return;
  const { selectionStart, selectionEnd } = field;
  field.value = field.value.trimEnd() + below;
  field.setSelectionRange(selectionStart, selectionEnd);
}
