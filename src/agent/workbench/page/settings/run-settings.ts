/*
 * Fills the agent's settings form from the store and saves what the user changes there. Typed
 * fields share one delayed save, while switches and choices are stored at once, except that a
 * shorter backup retention may need a confirmation first. Each save merges its change into the
 * stored configuration as it is at that moment, so the controls don't overwrite each other's
 * fields. Filling comes before binding, and binding happens once.
 */
import { byId, onClick } from '../../../../base/dom/page/elements';
import { meaningOf } from '../../../../base/dom/page/read-fields';
import { onChoice, setChoice } from '../../../../shell/settings/page/choices';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { AgentConfig } from '../../../../shell/store/shared/records';
import { Autosave } from '../../../../shell/ui/page/autosave';
import { showConfirm } from '../../../../shell/ui/page/dialogs';
import { showToast } from '../../../../shell/ui/page/toast';
import { AUTONOMY_LEVELS, agentSettings, autonomyLevel } from '../../../shared/agent-settings';
import { initShareSettingsCard } from '../share/share-settings';
import { confirmRetention, loadFileBackupList } from './file-backups';

const PAUSE_MS = 600;
const RETENTION = [1, 3, 7] as const; // days

const EXAMPLE = `# 语气与方式
温和、专业，建议要具体、能直接照着做。（我的职业和背景已经写在「设置 → 个人资料」里）

# 工作习惯
- 改完代码先测试一遍
- 删除文件、修改配置这类危险操作先问我
- 一次只做一件事

# 输出格式
- 用中文回答，代码块标明语言
- 先说结论，再说理由`;

const field = (id: string) => byId<HTMLInputElement | HTMLTextAreaElement>(id)!;
const config = (): Partial<AgentConfig> => Store.load('agentConfig') ?? {};
const save = (change: Partial<AgentConfig>) => Store.save('agentConfig', { ...config(), ...change });

/** An emptied field becomes `instead`; the stored value stays while nobody understands what is typed. */
function numberIn(id: string, instead: number, stored: number): number {
  const meaning = meaningOf(field(id));
  return meaning === null ? stored : Number(meaning) || instead;
}

function saveTyped(): void {
  // The stored numbers are read first because numberIn falls back on them for a field that can't
  // be understood.
  const { maxTurns, timeout } = agentSettings(config());
  save({
    maxTurns: numberIn('agent-max-turns', 20, maxTurns),
    timeout: numberIn('agent-timeout', 4200, timeout),
    systemPrompt: field('agent-system-prompt').value.trim(),
  });
}

/**
 * A stored 3 selects "3"; a missing value or one outside the list, such as 5, selects "7".
 */
const showRetention = (): void =>
  setChoice('file-backup-retention', String(RETENTION.find((days) => days === config().fileBackupRetention) ?? 7));

const typing = new Autosave(saveTyped, { pause: PAUSE_MS });

let isBound = false;

/** Whenever one of its pages is shown. A form is filled before it can save anything. */
export function fillAgentSettings(): void {
  // What was typed within the last pause is stored first; otherwise the fields below would be
  // refilled with the older values.
  typing.flush();
  const { maxTurns, timeout, systemPrompt, qwenWebSearch } = agentSettings(config());
  field('agent-max-turns').value = String(maxTurns);
  field('agent-timeout').value = String(timeout);
  field('agent-system-prompt').value = systemPrompt;
  // Object.assign is used because the field's type also covers text areas, which have no checked
  // property.
  Object.assign(field('agent-qwen-search'), { checked: qwenWebSearch });
  Object.assign(field('agent-security-review'), { checked: config().securityReviewEnabled === true });
  setChoice('agent-autonomy-level', autonomyLevel(config()));
  showRetention();
  initShareSettingsCard();
  // The elements outlive a visit to the page: binding on each fill would make every change save
  // several times.
  if (!isBound) bind();
  isBound = true;
}

function bind(): void {
  for (const id of ['agent-max-turns', 'agent-timeout', 'agent-system-prompt'])
    field(id).addEventListener('input', () => typing.soon());
  onSwitch('agent-qwen-search', (qwenWebSearch) => save({ qwenWebSearch }));
  onSwitch('agent-security-review', (securityReviewEnabled) => save({ securityReviewEnabled }));
  onChoice('agent-autonomy-level', (chosen) => {
    // An unknown choice falls back to normal. Both confirmation flags follow from the level, false
    // for auto and true for the others, and are saved with it so that the three agree.
    const level = AUTONOMY_LEVELS.find((known) => known === chosen) ?? 'normal';
    const asks = level !== 'auto';
    save({ autonomyLevel: level, requireConfirmWrite: asks, requireConfirmExec: asks });
  });
  onChoice('file-backup-retention', changeRetention);
  onClick('file-backup-refresh', () => void loadFileBackupList());
  onClick('agent-config-reset', resetAll);
  onClick('agent-prompt-example', insertExample);
}

async function changeRetention(chosen: string): Promise<void> {
  const days = RETENTION.find((known) => String(known) === chosen) ?? 7;
  // Whoever lists the copies removes the old ones, by what is stored.
  if (await confirmRetention(days)) await save({ fileBackupRetention: days });
  else showRetention();
  await loadFileBackupList();
}

async function resetAll(): Promise<void> {
  const question = '你写的系统提示词也会被清空。确定恢复默认配置吗？';
  if (field('agent-system-prompt').value.trim() && !(await showConfirm(question, '恢复默认'))) return;
  // A save still waiting would write the old form over the configuration that is being emptied.
  typing.cancel();
  const kept = keep({ agentConfig: {} }, () => showToast('已恢复默认配置'));
  // The form shows the defaults without waiting for the disk; if keeping them fails, it is filled
  // again from what the store then holds.
  fillAgentSettings();
  if (!(await kept)) fillAgentSettings();
}

function onSwitch(id: string, act: (on: boolean) => void): void {
  const input = field(id) as HTMLInputElement;
  input.addEventListener('change', () => act(input.checked));
}

function insertExample(): void {
  const area = field('agent-system-prompt');
  const typed = area.value.trim();
  area.value = typed ? `${typed}\n\n${EXAMPLE}` : EXAMPLE;
  // Setting a value by script fires no input event, so the save has to be requested here.
  typing.soon();
  showToast(typed ? '示例已追加到现有内容末尾' : '已插入参考示例，可按需修改后保存');
  area.focus();
}
