import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { distillNotice } from '../../../life/knowledge/shared/distill-result';
import { notOk } from '../../../shell/bridge/shared/failures';
import { modules } from '../../../shell/modules/page/modules';
import { showToast } from '../../../shell/ui/page/toast';
import { giveMessageBack, inputBox, setInputText } from './input-box';

interface Offer {
  text: string;
  url: string;
  isVideo: boolean;
}

/** What the bar asks about; typing on withdraws the question. */
let offer: Offer | null = null;
/** The text that the user last wanted sent as it is: it is not asked about again. */
let ignored = '';

function isVideo(url: string): boolean {
  try {
    return modules.KnowledgeDistill?.isVideoUrl(url) === true;
  } catch {
    return false;
  }
}

/** Asks whether a message with a link is meant for the knowledge cards. false: send it; so is asking for it twice. */
export function offerLink(text: string): boolean {
  if (offer) ignored = text;
  setOffer(null);
  if (!modules.KnowledgeDistill || text === ignored) return false;
  ignored = '';
  const url = modules.KnowledgeDistill.detectUrl(text);
  if (url) setOffer({ text, url, isVideo: isVideo(url) });
  return Boolean(url);
}

function setOffer(next: Offer | null): void {
  offer = next;
  const bar = byId('ai-link-bar');
  if (bar) bar.hidden = !next;
  if (!next) return;
  setText(
    'ai-link-text',
    next.isVideo ? '检测到视频链接，收入知识库待补？（不调用 AI）' : '检测到链接，蒸馏成知识卡？（会调用一次 AI）',
  );
  setText('ai-link-distill', next.isVideo ? '收入待补' : '蒸馏成卡');
}

async function distill(): Promise<void> {
  const taken = offer;
  if (!taken || !modules.KnowledgeDistill) return;
  setOffer(null);
  // What was written around the link stands nowhere else: it stays, to be sent as it is.
  const isLinkAlone = taken.text.trim() === taken.url;
  if (isLinkAlone) setInputText('');
  else ignored = taken.text;
  if (!taken.isVideo) showToast('正在后台蒸馏，完成后告诉你…', 'info');
  const result = await modules.KnowledgeDistill.runFromUrl(taken.url).catch(notOk);
  showToast(...distillNotice(result, '已蒸馏成知识卡'));
  if (result.ok) modules.KnowledgeModule?.bumpNewBadge();
  else if (isLinkAlone) giveMessageBack(taken.text);
}

/** `onPrimaryAction` sends what stands in the box. */
export function bindLinkBar(onPrimaryAction: () => void): void {
  inputBox()?.addEventListener('input', () => setOffer(null));
  onClick('ai-link-distill', () => void distill());
  onClick('ai-link-ignore', onPrimaryAction);
}
