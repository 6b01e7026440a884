/*
 * Shows the skill library in a dialog: category chips, the cards of the user's skills, a foldable
 * section for external skills and a list of hidden ones. `draw` renders all of it from the last
 * loaded list, the hidden names, the text in the search box and two module variables. So typing, a
 * chip, the fold, a change of the hidden names and a finished reload each lead back to `draw`.
 * `registerLibrary` attaches these listeners and publishes the toggle through which the dialog is
 * opened.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onTyped } from '../../../base/dom/page/fields';
import { bridge } from '../../../shell/bridge/page/bridge';
import { notDone } from '../../../shell/bridge/shared/failures';
import type { SkillRecord } from '../../../shell/bridge/shared/types';
import { modules, publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { showToast } from '../../../shell/ui/page/toast';
import { CATEGORIES, type Category, matchesSkill, tagsOf } from '../shared/skill-list';
import { hiddenSkills, unhideSkill } from './hidden';
import { showInstallSkillModal } from './install';
import { initSkillEditor, showSkillDetail, startTask } from './skill';
import { onSkills, reloadSkills } from './skills';

const dialog = new Dialog('skill-modal');
/**
 * Lives as long as the page, so the chosen chip is still chosen when the dialog is opened again.
 */
let category: Category = '全部';
/** What the user wants; a search opens the part by itself. */
let isExternalOpen = false;

export function registerLibrary(): void {
  onTyped(byId('skill-modal-search')!, draw);
  onClick('agent-skills-open', openFolder);
  onClick('agent-skills-install', showInstallSkillModal);
  onClick('agent-skills-new', startCreateSkill);
  Store.on('agentHiddenSkills', draw);
  onSkills.add(draw);
  initSkillEditor();
  publish('AgentScope', { toggleSkillsSidebar });
}

/**
 * Opening draws the list that is already loaded, so there is something to see at once. The reload
 * isn't awaited: when it ends, `onSkills` calls `draw` a second time.
 */
function toggleSkillsSidebar(): void {
  if (dialog.isOpen) dialog.close();
  else {
    draw();
    dialog.open(byId('skill-modal-search'));
    void reloadSkills();
  }
}

function startCreateSkill(): void {
  startTask('请用「制作技能」帮我创建一个新技能：');
  showToast('已填好指令，补充你想做的技能后发送即可', 'info');
}

/**
 * A rejected call is turned into an answer by `notDone`, so it ends in the same toast as a refusal
 * by the main process.
 */
async function openFolder(): Promise<void> {
  const answer = await bridge!.ipc.invoke('agent-open-skills-folder', 'global').catch(notDone);
  if (!answer.success) showToast(`打不开技能文件夹：${answer.error}`, 'error');
}

/**
 * `offered` leaves out hidden skills but ignores search and category; `matching` applies both. The
 * counters use the first, the cards the second.
 */
function draw(): void {
  const hidden = hiddenSkills();
  const all = modules.AgentScope?.lastLoadedSkills ?? [];
  const offered = all.filter(({ name }) => !hidden.includes(name));
  const search = byId('skill-modal-search', HTMLInputElement)!.value;
  const matching = offered.filter((skill) => matchesSkill(skill, search, category));
  const isExternal = ({ source }: SkillRecord): boolean => source === 'external';
  const own = matching.filter((skill) => !isExternal(skill));
  const external = matching.filter(isExternal);

  // Counts what the library holds, not what is found: of 6 skills with 1 hidden and 2 external it
  // says 3, even while a search shows a single card.
  setText('skill-modal-count', String(offered.filter((skill) => !isExternal(skill)).length));
  render(CATEGORIES.map(categoryView), byId('skill-modal-categories')!);
  render(
    html`${own.length > 0 ? html`<div id="agent-skills-list" class="skill-grid">${own.map(cardView)}</div>` : nothing}
    ${matching.length === 0 ? emptyView(offered.length > 0) : nothing}
    ${externalView(offered.filter(isExternal).length, external, search.trim() !== '')}
    ${hiddenView(all.filter(({ name }) => hidden.includes(name)))}`,
    byId('skill-modal-body')!,
  );
}

function categoryView(name: Category): TemplateResult {
  const choose = (): void => {
    // A plain variable, which lit-html doesn't watch: without the `draw` after it the chip would
    // stay as it was.
    category = name;
    draw();
  };
  const isActive = name === category;
  return html`<button class="chip ${isActive ? 'active' : ''}" type="button" aria-pressed=${isActive} @click=${choose}>
    ${name}
  </button>`;
}

/**
 * Has room for three tags at most; the detail dialog shows them all. The description may be
 * missing or empty, and both get the placeholder.
 */
function cardView(skill: SkillRecord): TemplateResult {
  const { name, description, sourceLabel, tags } = skill;
  return html`<button class="card skill-card" type="button" @click=${() => showSkillDetail(skill)}>
    <span class="tag">${sourceLabel}</span>
    <strong title=${name}>${name}</strong>
    <span class="skill-description">${description || '暂无描述'}</span>
    <span class="skill-tags">${tagsOf(tags).slice(0, 3).join(' · ')}</span>
  </button>`;
}

/**
 * `isFiltered` tells a search without a result from an empty library. External skills count as
 * well: with only those, and none matching, the text about the filter appears.
 */
const emptyView = (isFiltered: boolean): TemplateResult => html`<div id="agent-skills-empty" class="empty-state">
  <svg class="icon"><use href="#i-sparkles"></use></svg>
  ${
    isFiltered
      ? html`<strong>没有匹配的技能</strong><p>试试其他分类、分组，或清空搜索关键词</p>`
      : html`<strong>暂无可用技能</strong>
        <p>三种方式添加技能：<br />① 点「新建」让Lorwen帮你做一个<br />② 点「安装」从 GitHub 或压缩包安装<br />③ 点「文件夹」把技能文件放进去</p>`
  }
</div>`;

/** Skills of other programs on this computer. */
function externalView(count: number, matching: SkillRecord[], isSearching: boolean): TemplateResult | typeof nothing {
  // `count` comes before the filter, so the section vanishes only if there is nothing external to
  // offer, not when a search misses.
  if (count === 0) return nothing;
  // A search opens the section without touching `isExternalOpen`, so clearing the box brings back
  // the state the user chose. With 4 external skills and 0 matching, the header still says 4 but
  // stays folded.
  const isOpen = matching.length > 0 && (isExternalOpen || isSearching);
  const toggle = (): void => {
    isExternalOpen = !isExternalOpen;
    draw();
  };
  return html`<section id="skill-external-section">
    <button id="skill-external-toggle" class="skill-fold" type="button" title="展开查看外部生态技能" aria-expanded=${isOpen} @click=${toggle}>
      外部生态技能 <span id="skill-external-count">${count}</span> 个
      <span class="hint grow">来自 Claude Code / Codex / Agents · Lorwen不会自动调用，仅可在对话中点名使用</span>
    </button>
    ${isOpen ? html`<div id="agent-skills-external-list" class="skill-grid">${matching.map(cardView)}</div>` : nothing}
  </section>`;
}

/**
 * Gets records from the loaded list, so a hidden name without a loaded skill isn't listed or
 * counted. Search and category don't apply here.
 */
const hiddenView = (skills: SkillRecord[]): TemplateResult | typeof nothing =>
  skills.length === 0
    ? nothing
    : html`<details id="skill-hidden">
        <summary class="skill-fold">已隐藏 ${skills.length} 个</summary>
        <div class="list">
          ${skills.map(
            ({ name }) => html`<div class="list-row">
              <span class="grow">${name}</span>
              <button class="btn btn-sm" type="button" aria-label=${nameInRow('恢复', name)} @click=${() => unhideSkill(name)}>恢复</button>
            </div>`,
          )}
        </div>
      </details>`;
