// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { initInputBox, inputBox, setInputText } from './input-box';
import { bindLinkBar, offerLink } from './link-bar';

/**
 * Shared by the tests and not reset between them, so each test that clicks sets its own rejection
 * first.
 */
const runFromUrl = vi.fn();
const send = vi.fn();
const LINK = '看看 https://e.com/a';

beforeEach(() => {
  // Has to come before `initInputBox`, which looks up the button and both bars right away.
  document.body.replaceChildren(
    el('div', { id: 'ai-link-bar', hidden: true }, el('span', { id: 'ai-link-text' })),
    el('button', { id: 'ai-link-distill' }),
    el('button', { id: 'ai-link-ignore' }),
    el('div', { id: 'ai-quote-bar' }),
    el('div', { id: 'ai-interrupt-bar' }),
    el('textarea', { id: 'ai-input' }),
    el('button', { id: 'ai-send-btn' }),
  );
  initInputBox(byId('ai-input', HTMLTextAreaElement)!, send);
  modules.KnowledgeDistill = {
    detectUrl: (text: string) => /https:\S+/.exec(text)?.[0] ?? '',
    isVideoUrl: (url: string) => url.includes('video'),
    runFromUrl,
  } as unknown as typeof modules.KnowledgeDistill;
  modules.showToast = vi.fn();
  bindLinkBar(send);
  setInputText(LINK);
});

test('a message with a link waits for an answer; asked once more, it goes out', () => {
  expect(offerLink('没有链接')).toBe(false);
  expect(offerLink(LINK)).toBe(true);
  expect(byId('ai-link-text')?.textContent).toContain('蒸馏成知识卡');
  // The entries run in order: the second offer of the same link returns false and closes the bar,
  // and the third shows that the link is remembered after that. `hidden` is read last.
  expect([offerLink(LINK), offerLink(LINK), byId('ai-link-bar')?.hidden]).toEqual([false, false, true]);
  // A longer address counts as another link, so it is asked about afresh.
  expect(offerLink(`${LINK}/video`)).toBe(true);
  expect(byId('ai-link-distill')?.textContent).toBe('收入待补');
  setInputText('改了主意');
  expect(byId('ai-link-bar')?.hidden).toBe(true);
});

test('a link leaves the box, and comes back when it cannot be distilled', async () => {
  runFromUrl.mockRejectedValue(new Error('知识库未就绪'));
  // The query makes this a link that no earlier test has offered; what the module remembers
  // outlasts `beforeEach`.
  const link = 'https://e.com/a?1';
  setInputText(link);
  offerLink(link);
  byId('ai-link-distill')?.click();
  // The box is empty right after the click, since the rejection is handled only later; hence the
  // polling for its return.
  expect(inputBox()?.value).toBe('');
  await expect.poll(() => inputBox()?.value).toBe(link);
  expect(runFromUrl).toHaveBeenCalledWith(link);
});

test('what is written around a link stays in the box, and goes out unasked', async () => {
  runFromUrl.mockRejectedValue(new Error('知识库未就绪'));
  const text = `${LINK}?2`;
  setInputText(text);
  offerLink(text);
  byId('ai-link-distill')?.click();
  // Lets the rejection be handled first. Polling would prove nothing here, as the text never
  // leaves the box and would match at once.
  await new Promise((resolve) => setTimeout(resolve));
  expect([inputBox()?.value, byId('ai-link-bar')?.hidden]).toEqual([text, true]);
  // The link has had its question, so the text may go out although distilling failed.
  expect(offerLink(text)).toBe(false);
});
