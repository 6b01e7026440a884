/*
 * Wires the buttons of the agent's toolbar and builds the rows of the menu behind its trigger. The
 * switch for the coding CLI keeps no state of its own: a click stores the setting
 * `agentForceClaudeCode`, and a listener on that setting redraws the button. Rows added by
 * features gather in `extras`, which is read whenever the rows are built, so they may be added
 * before or after `initToolbar`.
 */
import { byId, onClick } from '../../../../base/dom/page/elements';
import { modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import { suggestText } from '../../../../shell/ui/page/conversation/box-text';
import { type MenuRow, showItemMenu } from '../../../../shell/ui/page/item-menu';
import { showToast } from '../../../../shell/ui/page/toast';
import { SLASH_COMMANDS } from '../../shared/slash-commands';
import { composer } from '../composer/input-box';
import { startNewSession } from '../conversations/sessions';
import { toggleStatusPanel } from '../tasks/status-panel';
import { whenSwitchedOn } from './coding-cli';

/** What features add to the menu 命令, such as the export of diagnostics. */
const extras: MenuRow[] = [];

export const addToToolbarMenu = (row: MenuRow): void => void extras.push(row);

export function initToolbar(): void {
  const trigger = byId('agent-toolbar-trigger')!;
  trigger.addEventListener('click', () => showItemMenu(trigger, menuRows, 'agent-toolbar-dropdown'));
  onClick('agent-toolbar-skills', openSkills);
  onClick('agent-cc-toggle', toggleCodingCli);
  Store.on('agentForceClaudeCode', showCodingCli);
  // The listener answers later changes, so the first state has to be drawn here.
  showCodingCli();
}

const openSkills = (): void => modules.AgentScope?.toggleSkillsSidebar?.();

const isForced = (): boolean => Store.load('agentForceClaudeCode') === true;
const cliLabel = (): string => `超级工具:${isForced() ? '开' : '关'}`;

function toggleCodingCli(): void {
  const agentForceClaudeCode = !isForced();
  // Chosen before the setting is stored: the text depends on the installation state known at the
  // click.
  const done = agentForceClaudeCode ? whenSwitchedOn() : '已关闭超级工具：AI 自行判断是否使用';
  void keep({ agentForceClaudeCode }, () => showToast(done));
}

function showCodingCli(): void {
  const toggle = byId('agent-cc-toggle')!;
  toggle.textContent = cliLabel();
  toggle.classList.toggle('on', isForced());
  toggle.setAttribute('aria-pressed', String(isForced()));
}

/**
 * `offsetParent` is null for an element that isn't rendered, so this also notices a button that a
 * style sheet hides in a narrow bar.
 */
const isShown = (id: string): boolean => byId(id)!.offsetParent !== null;

function menuRows(): MenuRow[] {
  const commands = SLASH_COMMANDS.map(
    ({ cmd, desc }): MenuRow => ({
      label: `${cmd}　${desc}`,
      danger: cmd === '/clear',
      act: () => suggestText(composer.box, `${cmd} `),
    }),
  );
  return [
    {
      label: '状态',
      icon: '#i-activity',
      title: '查看 Agent 工具状态与会话统计',
      checked: isShown('agent-status-panel'),
      act: toggleStatusPanel,
    },
    ...extras,
    // What a narrow bar has no room for.
    ...(isShown('agent-cc-toggle') ? [] : [{ label: cliLabel(), icon: '#i-zap', act: toggleCodingCli }]),
    ...(isShown('agent-toolbar-new-session') ? [] : [{ label: '新建会话', act: () => void startNewSession() }]),
    'line',
    ...commands,
  ];
}
