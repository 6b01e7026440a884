/*
 * Runs the bar that asks what a card has to do with the user, and stores the reply as the card's
 * myLink. `asked` ties it together: it names the card while the bar is open, is empty otherwise,
 * and decides whether typed words are kept as a draft.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { isTyping, onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { KeptTyping } from '../../../shell/ui/page/kept-typing';
import { showToast } from '../../../shell/ui/page/toast';
import { LIMITS } from '../shared/card';
import { findCardById, upsertCard } from './cards';

/** The card that the bar asks about. */
let asked = '';

const bar = (): HTMLElement => byId('mylink-bar')!;
const field = (): HTMLInputElement => byId('mylink-input', HTMLInputElement)!;

const unsaved = new KeptTyping('mylink-bar', () => {
  const text = field().value;
  return asked && text.trim() ? { id: asked, text } : undefined;
});

function show(id: string, text: string): void {
  asked = id;
  setText('mylink-title', `《${findCardById(id)?.title ?? ''}》`);
  field().value = text;
  bar().hidden = false;
  unsaved.soon();
}

/** Asks what a new card has to do with the user. Who is writing, here or elsewhere, isn't disturbed. */
export function promptMyLink(id: string, text = ''): void {
  // A bar that is open but still blank passes to the newer card.
  if (asked && field().value.trim()) return;
  show(id, text);
  if (!isTyping()) field().focus({ preventScroll: true });
}

function close(): void {
  asked = '';
  bar().hidden = true;
  unsaved.soon();
}

async function note(): Promise<void> {
  // Both values are read before close, which empties `asked`.
  const id = asked;
  const myLink = field().value.trim().slice(0, LIMITS.myLink);
  close();
  if (!id || !myLink) return;
  // Without an answer the card is gone, and the words go with it. If only the storing failed, the
  // bar returns with the words, unless another card was asked about during the wait.
  const { answer, kept } = keeping(() => upsertCard({ id, myLink }));
  if (!answer) showToast('这张卡已经删掉了，没能记下', 'warning');
  else if (await kept) showToast('已记下这条知识与你的关联 💡');
  else if (!asked) promptMyLink(id, myLink);
}

export function bindMyLink(): void {
  onClick('mylink-save', () => void note());
  onClick('mylink-skip', close);
  onEnter(field(), () => void note());
  field().addEventListener('input', () => unsaved.soon());
  // A draft whose card no longer exists isn't shown.
  const last = unsaved.last;
  if (last && findCardById(last.id)) show(last.id, last.text);
}
