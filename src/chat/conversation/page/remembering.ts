import { el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { MemoryEntry } from '../../../shell/store/shared/records';
import { textButton } from '../../../shell/ui/page/text-button';
import { carryOut } from '../../actions/page/dispatcher';
import type { ChatAction } from '../../actions/shared/actions';

const bank = (): MemoryEntry[] => Store.load('aiMemories', []);

/**
 * Keeps what a reply finds worth remembering, and says so beneath it. null for each that the disk has, or why it hasn't.
 */
export async function remember(
  memories: readonly ChatAction[],
  asked: Date,
  reply: HTMLElement | undefined,
): Promise<(string | null)[]> {
  const known = new Set(bank().map(({ id }) => id));
  const answers = carryOut(memories, asked);
  const added = new Set(bank().flatMap(({ id }) => (known.has(id) ? [] : id)));
  const problems = await answers;
  reply?.append(
    ...bank()
      .filter(({ id }) => added.has(id))
      .map(rememberedLine),
  );
  return problems;
}

/** Some models write of "the user", who reads it here. */
function rememberedLine({ id, content }: MemoryEntry): HTMLElement {
  const forget = async (): Promise<void> => {
    if (await modules.forgetMemory?.(id)) line.remove();
  };
  const line = el(
    'p',
    { class: 'ai-remembered' },
    `记住了：${content.replaceAll('用户', '你')}`,
    textButton('忘掉', forget, 'btn-quiet'),
  );
  return line;
}
