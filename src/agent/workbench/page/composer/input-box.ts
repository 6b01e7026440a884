import { html } from 'lit-html';
import { byId } from '../../../../base/dom/page/elements';
import { giveBack, setBoxText } from '../../../../shell/ui/page/conversation/box-text';
import { Composer, type ComposerAction } from '../../../../shell/ui/page/conversation/composer';
import { PendingList } from '../../../../shell/ui/page/conversation/pending-list';
import { Quotes } from '../../../../shell/ui/page/conversation/quotes';
import type { CompressedImage } from '../../../../shell/ui/page/images';
import type { TaskContent } from '../tasks/task';

const PLACEHOLDERS = ['复杂任务直接说目标，我会自己拆步骤'] as const;

export let composer: Composer;
export let quotes: Quotes;
export let pictures: PendingList<CompressedImage>;

interface BoxOptions {
  /** Enter, or the button. */
  act: () => void;
  action: () => ComposerAction;
}

export function initInputBox({ act, action }: BoxOptions): void {
  const box = byId('agent-input', HTMLTextAreaElement)!;
  composer = new Composer(box, {
    button: byId('agent-send-btn', HTMLButtonElement)!,
    act,
    action,
    draft: 'agentInputDraft',
    placeholders: PLACEHOLDERS,
    remarksBar: byId('agent-interrupt-bar')!,
  });
  quotes = new Quotes(byId('agent-quote-queue')!, box);
  pictures = new PendingList(byId('agent-image-queue')!, {
    box,
    removal: '移除这张图片',
    draw: ({ dataUrl }, index) => html`<img src=${dataUrl} alt="" />0${index + 1}`,
  });
}

/** What would go out now. It stays where it is until `clearSent`. */
export function typedContent(): TaskContent {
  return { text: composer.text, pictures: pictures.items, quotes: quotes.items };
}

/** Takes away what went out; what came meanwhile stays. */
export function clearSent({ text, pictures: sentPictures, quotes: sentQuotes }: TaskContent): void {
  const { box } = composer;
  const typed = box.value.trim();
  if (text && typed.startsWith(text)) setBoxText(box, typed.slice(text.length).trimStart());
  pictures.items = pictures.items.filter((picture) => !sentPictures.includes(picture));
  quotes.items = quotes.items.filter((quote) => !sentQuotes.includes(quote));
  composer.saveDraft();
}

/** What didn't go out comes behind what stands there. */
export function giveContentBack({ text, pictures: returned, quotes: returnedQuotes }: TaskContent): void {
  if (text) giveBack(composer.box, text);
  pictures.add(...returned);
  quotes.add(...returnedQuotes);
}
