/*
 * Runs the settings card on which the user picks who speaks in the chat and manages the rules
 * taught to the custom persona. The radio choice is saved into the AI config, and listeners on the
 * two store keys redraw the card, so the handlers for saving a mode and deleting a rule don't
 * touch the page themselves. Every redraw reads the rules from the store and the mode from the
 * radio buttons. The only state held here is whether the list is unfolded.
 */
import { html, render } from 'lit-html';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { getChoice, onChoice, setChoice } from '../../../shell/settings/page/choices';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { showToast } from '../../../shell/ui/page/toast';
import { trainingHistory, withoutInstruction } from '../shared/custom-persona';
import { rulesInForce } from '../shared/prompt/rules-in-force';

/** The radio buttons; the card fills and saves them by itself. */
const MODE = 'ai-persona';

let expanded = false;

/** The card "人格模式": who speaks in the chat, and what the user has taught the custom persona. */
export function initPersonaMode(): void {
  fill();
  onChoice(MODE, saveMode);
  onClick('persona-training-toggle', () => {
    expanded = !expanded;
    showTraining();
  });
  onClick('persona-training-reset', () => void resetCustomPersona());
  Store.on('aiConfig', fill);
  Store.on('aiCustomPersona', showTraining);
}

function fill(): void {
  // A missing config or any other persona value selects the default. The radio has to be set
  // before showTraining, which reads the mode back from it.
  setChoice(MODE, Store.load('aiConfig')?.persona === 'custom' ? 'custom' : 'default');
  showTraining();
}

function saveMode(mode: string): void {
  const persona = mode === 'custom' ? 'custom' : 'default';
  // The order of the spread matters: the empty strings only fill in for fields that the stored
  // config lacks, and the chosen persona comes last to win over the stored one.
  void keep({ aiConfig: { baseUrl: '', apiKey: '', model: '', ...Store.load('aiConfig'), persona } });
}

const isCustom = (): boolean => getChoice(MODE) === 'custom';

/** Those that hold in the chosen mode, with their places among all. */
const rulesShown = (): { instruction: string; index: number }[] =>
  trainingHistory(Store.load('aiCustomPersona'))
    .map(({ instruction, everywhere }, index) => ({ instruction, everywhere, index }))
    .filter(({ everywhere }) => everywhere || isCustom());

/** How many of the rules are too many for a message. */
function countLeftOut(): number {
  const rules = rulesShown().map(({ instruction }) => instruction);
  const inForce = rulesInForce(rules.join('\n\n'));
  // A rule counts as left out unless its whole text is found in what rulesInForce gives back.
  return rules.filter((rule) => !inForce.includes(rule)).length;
}

function showTraining(): void {
  const custom = isCustom();
  const count = rulesShown().length;
  const leftOut = countLeftOut();
  const trained = count > 0;
  // Otherwise an emptied list would stay open, and unfold by itself as soon as a new rule is
  // taught.
  if (!trained) expanded = false;
  const state = !custom
    ? `✓ 你提过 ${count} 条说话上的要求，换哪个人格都会照做。`
    : trained
      ? `✓ 已训练 ${count} 条人格指令。清除对话不会丢失人格设定，你可以继续调教，如「你应该更幽默一点」「别用这种语气」等。`
      : '💡 自定义人格尚未训练。在对话中告诉Lorwen你想要什么样的性格和说话风格，她会根据你的指令不断进化。';
  const excess = `\n⚠️ 加起来太长了，较早的 ${leftOut} 条暂时不起作用，删掉几条用不上的就好。`;
  setText('persona-training-status', state + (leftOut > 0 ? excess : ''));
  setText('persona-training-toggle', expanded ? '收起训练指令 ▾' : '管理训练指令 ▸');
  byId('persona-training-toggle')?.setAttribute('aria-expanded', String(expanded));
  show('persona-training-status', custom || trained);
  show('persona-training-reset', custom);
  show('persona-training-actions', trained);
  show('persona-training-list', expanded);
  if (expanded) renderTraining();
}

function show(id: string, shown: boolean): void {
  const element = byId(id);
  if (element) element.hidden = !shown;
}

function renderTraining(): void {
  const list = byId('persona-training-list');
  if (!list) return;
  // The index is the place in the full history, not the row. With a custom-only rule at 0 and an
  // everywhere rule at 1, the default mode shows one row, and its button still deletes 1.
  // Reversing the finished rows puts the newest on top without changing these numbers.
  const rows = rulesShown().map(
    ({ instruction, index }) => html`<div class="list-row">
      <span class="grow">${instruction}</span>
      <button class="btn btn-sm btn-quiet" type="button" @click=${() => deleteInstruction(index)}>
        删除
      </button>
    </div>`,
  );
  render(
    rows.length > 0
      ? html`<div class="list">${rows.reverse()}</div>
          <p class="hint">删除即时生效</p>`
      : html`<p class="hint">暂无训练指令</p>`,
    list,
  );
}

async function deleteInstruction(index: number): Promise<void> {
  if (await keep({ aiCustomPersona: withoutInstruction(Store.load('aiCustomPersona'), index) }))
    showToast('已删除，即时生效', 'success');
}

async function resetCustomPersona(): Promise<void> {
  // Counts the whole history, since the reset also removes the rules that hold for every persona.
  const count = trainingHistory(Store.load('aiCustomPersona')).length;
  const sure = await showConfirm(
    `确定要重置自定义人格吗？已训练的 ${count} 条人格指令将全部清空，Lorwen会回到白纸状态，需要重新训练。此操作不可撤销。`,
    '重置人格',
  );
  if (!sure) return;
  // The card is redrawn without waiting for the removal to finish; its result only decides which
  // toast appears.
  const removed = Store.invalidate('aiCustomPersona');
  showTraining();
  if (await removed) showToast('已重置自定义人格，即时生效', 'success');
  else showToast('没能重置，请再试一次', 'error');
}
