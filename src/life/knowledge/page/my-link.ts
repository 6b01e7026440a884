import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { isTyping, onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { showToast } from '../../../shell/ui/page/toast';
import { LIMITS } from '../shared/card';
import { findCardById, upsertCard } from './cards';

/** The card that the bar asks about. */
let asked = '';

const bar = (): HTMLElement => byId('mylink-bar')!;
const field = (): HTMLInputElement => byId('mylink-input', HTMLInputElement)!;

/** Asks what a new card has to do with the user. Who is writing, here or elsewhere, isn't disturbed. */
export function promptMyLink(id: string): void {
  if (asked && field().value.trim()) return;
  asked = id;
  setText('mylink-title', `《${findCardById(id)?.title ?? ''}》`);
  field().value = '';
  bar().hidden = false;
  if (!isTyping()) field().focus({ preventScroll: true });
}

function close(): void {
  asked = '';
  bar().hidden = true;
}

async function note(): Promise<void> {
  const id = asked;
  const myLink = field().value.trim().slice(0, LIMITS.myLink);
  close();
  if (!id || !myLink) return;
  const { answer, kept } = keeping(() => upsertCard({ id, myLink }));
  if (!answer) showToast('这张卡已经删掉了，没能记下', 'warning');
  else if (await kept) showToast('已记下这条知识与你的关联 💡');
  else if (!asked) {
    promptMyLink(id);
    field().value = myLink;
  }
}

export function bindMyLink(): void {
  onClick('mylink-save', () => void note());
  onClick('mylink-skip', close);
  onEnter(field(), () => void note());
}
