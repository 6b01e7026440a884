import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage } from '../../../base/data/shared/objects';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import { showAlert } from '../../../shell/ui/page/dialogs';

type SecurityChannel = Extract<keyof InvokeChannels, `security:${string}`>;
type Answer<C extends SecurityChannel> = Exclude<ReturnType<InvokeChannels[C]>, { error: string }>;

/** The main process's own words for what it refused. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** Somebody else has changed the same meanwhile. */
    readonly isConflict = false,
  ) {
    super(message);
  }
}

/** Gives the answer of the security centre. Every failure is thrown. */
export async function request<C extends SecurityChannel>(
  channel: C,
  ...args: Parameters<InvokeChannels[C]>
): Promise<Answer<C>> {
  if (!bridge) throw new Error('IPC bridge unavailable');
  const answer = (await bridge.ipc.invoke(channel, ...args)) as object;
  if ('error' in answer) throw new Refusal(String(answer.error || '未知错误'), 'conflict' in answer);
  return answer as Answer<C>;
}

/** One card has changed something that the others show, too. */
export const changed = new Listeners<[what: 'level' | 'rules' | 'tools' | 'sensitive' | 'ledger']>();

/** "保存失败：" and the reason, in a box. */
export function tellFailure(what: string, error: unknown): void {
  void showAlert(`${what}：${errorMessage(error)}`);
}

/** Runs a button's action, one at a time, while the button says what it does. */
export async function whileSaying(button: HTMLElement, text: string, act: () => Promise<void>): Promise<void> {
  if (button.ariaDisabled === 'true') return;
  const label = button.textContent;
  button.ariaDisabled = 'true';
  button.textContent = text;
  try {
    await act();
  } finally {
    button.ariaDisabled = null;
    button.textContent = label;
  }
}
