/*
 * Runs the dialog that installs skills from a GitHub address, a download link, a local archive or
 * imported data. One state object holds everything shown; change replaces it and renders the whole
 * dialog again. A request goes to the main process, whose answer is success, failure or a call for
 * confirmation; the last brings up the review, and the chosen entries go back with its token in a
 * second request. A round number ties answers to the opening of the dialog that asked for them.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { isComposing } from '../../../base/dom/page/keys';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { SkillInstallRequest, SkillInstallResult, SkillReviewEntry } from '../../../shell/bridge/shared/types';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showAlert } from '../../../shell/ui/page/dialogs';
import { doneLine } from '../shared/install-result';
import { hiddenSkills } from './hidden';
import { reloadSkills } from './skills';

/**
 * Kept as const so that SourceType follows from it: a new source here makes the compiler ask for
 * its entry in the state's sources.
 */
const SOURCES = [
  { type: 'github', tab: 'GitHub 仓库', missing: '请输入 GitHub 仓库地址' },
  { type: 'url', tab: '下载链接', missing: '请输入下载链接' },
  { type: 'file', tab: '本地文件', missing: '请选择一个压缩包' },
] as const;
type SourceType = (typeof SOURCES)[number]['type'];

const STEPS = ['↓ 下载中...', '📦 解压中...', '🔍 验证中...'];

/**
 * Keyed by plain string, so a verdict that is not listed can be looked up; reviewView then shows
 * the verdict itself as the label.
 */
const VERDICTS: Record<string, { label: string; look: string }> = {
  safe: { label: '安全', look: 'success' },
  caution: { label: '谨慎', look: 'warning' },
  dangerous: { label: '危险', look: 'danger' },
  unreviewed: { label: '未审查', look: '' },
};

/** What was found in the package, and what the user wants of it. */
interface Review {
  /**
   * Names the waiting package to the main process; it goes back with the confirmation.
   */
  token: string;
  entries: SkillReviewEntry[];
  /**
   * Holds the entries' own index values, not their places in the array. The checkboxes change this
   * set in place.
   */
  chosen: Set<number>;
}

interface State {
  type: SourceType;
  /** What was typed or chosen under each tab. */
  sources: Record<SourceType, string>;
  /**
   * Stays set while a confirmation runs and after it succeeds, so views have to look at done
   * first.
   */
  review: Review | null;
  isBusy: boolean;
  /** So many of the steps show. */
  steps: number;
  done: string;
  error: string;
}

/**
 * Can be used for each opening because nothing writes into it: typing and change both build new
 * objects.
 */
const START: State = {
  type: 'github',
  sources: { github: '', url: '', file: '' },
  review: null,
  isBusy: false,
  steps: 0,
  done: '',
  error: '',
};

/** A turned wheel is too small a gesture to drop what was downloaded. */
const dialog = new Dialog('skill-install-modal', {
  close: (reason) => (reason !== 'wheel' || !(state.isBusy || state.review)) && dialog.close(),
  // Counts typed addresses, not a chosen file, and nothing once the installation is done.
  holdsText: () => !state.done && Boolean(state.sources.github.trim() || state.sources.url.trim()),
});
let state = START;
/** Names the dialog that is open: answers to an earlier one show nothing. */
let round = 0;

export function showInstallSkillModal(): void {
  // Must come before any new request, so that answers still under way for the earlier opening no
  // longer match.
  round++;
  change(START);
  // Looks for the input after rendering, as the field does not exist before change has drawn it.
  dialog.open(dialog.element.querySelector('input'));
}

/** Skills that came with imported data go through the same review. */
export function installBroughtSkills(): void {
  showInstallSkillModal();
  // Needs no source from the user, so it skips start and its check for an empty field.
  void install({ type: 'brought' });
}

/**
 * The state is replaced before the views are built, since they read it from the module variable.
 */
function change(part: Partial<State>): void {
  state = { ...state, ...part };
  render(
    [headView, bodyView(), progressView(), actionsView()],
    dialog.element.querySelector<HTMLElement>('.modal-content')!,
  );
}

async function install(request: SkillInstallRequest): Promise<void> {
  // Remembered before waiting; by the time the answer comes, the dialog may have been opened anew.
  const asked = round;
  const { review } = state;
  // A first request shows one step. A confirmation shows all three, because its package has
  // already been fetched and checked.
  change({ isBusy: true, steps: review ? STEPS.length : 1, error: '' });
  // A rejected call is turned into an ordinary failure, so show has one kind of answer to handle
  // and the dialog does not stay busy.
  const answer = await bridge!.ipc
    .invoke('agent-install-skill', request)
    .catch((error) => ({ success: false as const, error: `安装出错：${inWords(errorMessage(error))}` }));
  // Comes before the check of the round: the skills are installed even if the dialog that asked
  // has been replaced, and the list has to show them.
  if (answer.success) void reloadSkills();
  if (asked === round) show(answer);
}

function show(answer: SkillInstallResult): void {
  if (answer.success) change({ isBusy: false, steps: STEPS.length, done: doneLine(answer, hiddenSkills()) });
  else if ('needConfirm' in answer) change({ isBusy: false, steps: 0, review: reviewOf(answer) });
  // Whatever became of a confirmation, its package is gone: the next attempt begins with the source.
  else change({ isBusy: false, review: null, error: answer.error || '安装失败' });
}

/** What may do harm is chosen by the user alone. */
function reviewOf({ pendingToken, reviews }: { pendingToken: string; reviews: SkillReviewEntry[] }): Review {
  // With entry 0 safe and entry 1 dangerous, the set starts as {0}: the first box is ticked, the
  // second is not. Unreviewed entries start ticked as well.
  const harmless = reviews.filter(({ verdict }) => verdict !== 'dangerous');
  return { token: pendingToken, entries: reviews, chosen: new Set(harmless.map(({ index }) => index)) };
}

function start(): unknown {
  const { type, sources, isBusy } = state;
  // Keeps a second request from starting while one is running.
  if (isBusy) return;
  // Each tab has its own source, so what was typed under another tab does not count here.
  const source = sources[type].trim();
  const { missing } = SOURCES.find((known) => known.type === type)!;
  return source ? install({ type, source }) : showAlert(missing, '安装技能');
}

async function pickFile(): Promise<void> {
  const asked = round;
  const chosen = await bridge!.ipc
    .invoke('pick-file-or-folder', {
      title: '选择技能压缩包',
      filters: [{ name: '压缩文件', extensions: ['zip', 'tar', 'gz', 'tgz'] }],
      properties: ['openFile'],
    })
    .catch((error) => console.warn('[Agent] 选择技能文件失败:', error));
  // A cancelled or failed choice leaves the earlier file in place, and a choice made for an
  // earlier opening is dropped.
  if (chosen && asked === round) change({ sources: { ...state.sources, file: chosen.path } });
}

const headView = html`<div class="modal-head">
  <h2 id="skill-install-title" class="modal-title">安装技能</h2>
  <button data-close class="icon-btn" type="button" title="关闭" aria-label="关闭">
    <svg class="icon"><use href="#i-x"></use></svg>
  </button>
</div>`;

function bodyView(): TemplateResult | typeof nothing {
  const { review, done, type } = state;
  if (done) return nothing;
  if (review) return reviewView(review);
  // Switching tabs clears the steps and the error of the last attempt but keeps what was entered
  // under each tab.
  const tabs = SOURCES.map(
    (source) => html`<button
      class=${source.type === type ? 'active' : ''}
      type="button"
      aria-pressed=${source.type === type}
      ?disabled=${state.isBusy}
      @click=${() => change({ type: source.type, steps: 0, error: '' })}
    >
      ${source.tab}
    </button>`,
  );
  return html`<div class="segments skill-sources">${tabs}</div>
    ${type === 'file' ? fileView() : addressView(type)}`;
}

const ADDRESSES = {
  github: {
    id: 'agent-install-github-url',
    label: '粘贴 GitHub 仓库地址',
    placeholder: 'https://github.com/用户名/仓库名',
    hint: '提示：GitHub 访问需要外网环境，国内用户建议用下载链接或本地文件安装。',
  },
  url: {
    id: 'agent-install-direct-url',
    label: '粘贴压缩包（zip、tar、tar.gz）下载地址',
    placeholder: 'https://example.com/myskill.zip',
    hint: '',
  },
};

function addressView(type: 'github' | 'url'): TemplateResult {
  const { id, label, placeholder, hint } = ADDRESSES[type];
  const onInput = ({ target }: Event): void => {
    // Sets the state without rendering, as the field already shows what was typed; the next render
    // takes the value from here.
    state = { ...state, sources: { ...state.sources, [type]: (target as HTMLInputElement).value } };
  };
  // Enter pressed to accept a word in an input method must not start the installation.
  const onKey = (event: KeyboardEvent): unknown => event.key === 'Enter' && !isComposing(event) && start();
  return html`<div class="field">
    <label for=${id}>${label}</label>
    <input id=${id} class="input" type="text" inputmode="url" autocomplete="off" placeholder=${placeholder}
      ?disabled=${state.isBusy} .value=${state.sources[type]} @input=${onInput} @keydown=${onKey} />
    ${hint ? html`<p class="hint">${hint}</p>` : nothing}
  </div>`;
}

const fileView = (): TemplateResult => html`<div class="field">
  <label for="agent-install-file-path">选择本地压缩包（zip、tar、tar.gz）</label>
  <div class="skill-file">
    <input id="agent-install-file-path" class="input" readonly placeholder="未选择文件"
      .value=${state.sources.file.split(/[/\\]/).at(-1)!} />
    <button class="btn" type="button" ?disabled=${state.isBusy} @click=${pickFile}>选择文件</button>
  </div>
</div>`;

/**
 * Ticking a box changes the set and then renders with an empty change, because the install button
 * depends on how many entries are chosen.
 */
const reviewView = ({ entries, chosen }: Review): TemplateResult => html`<p class="skill-warning">
    安全审查发现风险，请确认是否继续安装
  </p>
  ${entries.map(({ index, name, verdict, reason }) => {
    const { label, look } = VERDICTS[verdict] ?? { label: verdict, look: '' };
    const toggle = ({ target }: Event): void => {
      if ((target as HTMLInputElement).checked) chosen.add(index);
      else chosen.delete(index);
      change({});
    };
    return html`<div class="skill-review ${look}">
      <p><span class="tag ${look}">${label}</span> <strong>${name}</strong></p>
      ${reason ? html`<p class="skill-text">${reason}</p>` : nothing}
      <label>
        <input type="checkbox" .checked=${chosen.has(index)} ?disabled=${state.isBusy} @change=${toggle} />
        ${verdict === 'dangerous' ? '我已知晓风险，强制安装此技能' : '安装此技能'}
      </label>
    </div>`;
  })}`;

function progressView(): TemplateResult {
  const { steps, done, error } = state;
  return html`<div id="agent-install-progress" role="status">
    ${STEPS.slice(0, steps).map((step) => html`<p>${step}</p>`)}
    ${done ? html`<p class="skill-done">${done}</p>` : nothing}
    ${error ? html`<p class="hint error">✗ ${error}</p>` : nothing}
  </div>`;
}

function actionsView(): TemplateResult {
  const { review, isBusy, done, error } = state;
  // Sends the chosen indexes in the order of the entries, whatever the order in which they were
  // ticked.
  const confirm = (): unknown =>
    install({
      type: 'confirm',
      pendingToken: review!.token,
      selected: review!.entries.map(({ index }) => index).filter((index) => review!.chosen.has(index)),
    });
  // Done is asked first because a confirmed review is still in the state after success; otherwise
  // the button would offer to install again.
  const [label, act] = done
    ? ['完成', () => dialog.close()]
    : review
      ? ['安装所选', confirm]
      : [error ? '重试' : '开始安装', start];
  // The main button is off while busy and while a review has nothing chosen. That second rule ends
  // with done, so the dialog can still be finished with it.
  return html`<div class="modal-actions">
    ${
      done
        ? nothing
        : html`<button id="agent-install-cancel" class="btn" type="button" data-close ?disabled=${isBusy}>
            ${review ? '取消安装' : '取消'}
          </button>`
    }
    <button id="agent-install-confirm" class="btn btn-primary" type="button"
      ?disabled=${isBusy || (review && !done && review.chosen.size === 0)} @click=${act}>
      ${isBusy ? '安装中...' : label}
    </button>
  </div>`;
}
