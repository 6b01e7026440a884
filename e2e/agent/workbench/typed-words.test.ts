/*
 * Drives the agent page through its input box and checks where typed, suggested and pasted content
 * ends up. In the first test the steps share one page and one agent run after another, so their
 * order matters: a run has to be open for the refusal, and closed before the next prompt. The
 * other tests each open a page of their own.
 */
import { expect, test } from 'vitest';
import { agent, openAgentPage } from '../../harness/recorded-page';

const preset = { provider: 'custom', model: 'gpt-4o', needsKey: true, createdAt: '', isSeed: false };

test('what is written behind a command counts, or stays in the box', async () => {
  const { page, box, send, started, app } = await openAgentPage({
    data: {
      aiModelPresets: [{ ...preset, id: 'p1', name: '快的', baseUrl: 'https://models.example/v1', apiKey: 'k' }],
    },
  });
  // Both helpers poll, since the box and the label change some time after Enter. The patterns
  // passed in are anchored where the whole text counts.
  const left = (text: string | RegExp) => expect.poll(() => box.inputValue()).toMatch(text);
  const chosen = (name: string) => expect.poll(() => page.textContent('#agent-model-pill-label')).toBe(name);

  // An unknown command keeps its words in the box, while a known one is replaced by its full
  // instruction with the typed words added at the end.
  await send('/reveiw 只看 src/login.ts');
  await page.getByText('未知命令: /reveiw').waitFor();
  await left(/^\/reveiw 只看 src\/login\.ts$/);
  await send('/review 只看 src/login.ts');
  await left(/^审查当前工作区的代码，.*。只看 src\/login\.ts$/);

  await send('/model 快的');
  await chosen('快的');
  // No preset has this name, yet it is taken as a model id: the label goes to 主模型 and the stored
  // config changes. The sentence sent next is refused and must leave that config alone.
  await send('/model deepseek-pro');
  await chosen('主模型');
  expect(app.stored('aiConfig')).toMatchObject({ model: 'deepseek-pro' });
  await send('/model 现在用的是哪个');
  await app.told('没有叫「现在用的是哪个」的模型');
  await left(/^\/model 现在用的是哪个$/);
  expect(app.stored('aiConfig')).toMatchObject({ model: 'deepseek-pro' });

  // A path also begins with a slash, but it has to reach the agent unchanged as a prompt.
  await send('/Users/li/report.md 总结一下');
  await started(1);
  expect(agent.requests[0]!.prompt).toBe('/Users/li/report.md 总结一下');
  // The first run has not been ended yet, so a new conversation is refused and the text stays.
  await send('/new 写一份周报');
  await app.told('请等待完成后再创建新会话');
  await left(/^\/new 写一份周报$/);
  agent.end({ result: '好了' });
  await page.locator('#agent-messages').getByText('好了', { exact: true }).waitFor();
  // Takes the first folder of the working directory, so /home/me/app gives /home. Words follow it
  // without a space or a second slash, and it must still count as a path.
  const root = `/${process.cwd().split(/[\\/]/)[1]}`;
  await send(`${root}里有什么`);
  await started(2);
  agent.end({ result: '有这些' });
  await page.locator('#agent-messages').getByText('有这些', { exact: true }).waitFor();
  // Once no run is open, the command clears the messages and leaves the rest, line breaks
  // included, in the box.
  await box.fill('/new 写一份周报：\n- 进展\n- 风险');
  await box.press('Enter');
  await left(/^写一份周报：\n- 进展\n- 风险$/);
  await expect.poll(() => page.locator('#agent-messages .ai-message').count()).toBe(0);
});

test('a suggestion stands beside what is written, and takes the place of another one', async () => {
  const { page, box } = await openAgentPage();
  const suggest = (task: string) => page.evaluate((text) => window.AgentModule!.prefillTask!(text), task);
  await suggest('整理桌面');
  await suggest('写一份总结');
  expect(await box.inputValue()).toBe('写一份总结');
  // Typing at the end turns the suggestion into the user's own text, so the next suggestion is
  // added on a new line instead of replacing it.
  await box.press('End');
  await page.keyboard.type('，一页');
  await suggest('整理桌面');
  expect(await box.inputValue()).toBe('写一份总结，一页\n整理桌面');
  // This one ends in a colon and is put directly in front of the text. Two undos then take back
  // the two insertions and keep what was typed.
  await suggest('用「周报」技能完成：');
  expect(await box.inputValue()).toBe('用「周报」技能完成：写一份总结，一页\n整理桌面');
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  expect(await box.inputValue()).toBe('写一份总结，一页');
  // Whoever asks for the model with half a task in the box doesn't name one.
  await suggest('/model ');
  expect(await box.inputValue()).toBe('/model \n写一份总结，一页');
  // Only the command line is run and removed; the half-written task below it stays.
  await box.press('Enter');
  await page.getByText('当前模型: test-model').waitFor();
  expect(await box.inputValue()).toBe('写一份总结，一页');
});

// Each row holds the clipboard text, the file names and the expected number of pictures. Table
// cells win over the picture beside them, while text that merely lists the file names does not.
test.each([
  ['部门\t人数\r\n研发\t12', ['image.png'], 0],
  ['', ['image.png'], 1],
  ['照片.png\r截图.png', ['照片.png', '截图.png'], 2],
])('%j beside the pictures %j on the clipboard: %i pictures', async (text, names, count) => {
  const { page, box } = await openAgentPage();
  const isTaken = await box.evaluate(
    async (field, { words, files }) => {
      const clipboardData = new DataTransfer();
      const canvas = new OffscreenCanvas(9, 9);
      canvas.getContext('2d')!.fillRect(0, 0, 5, 5);
      const blob = await canvas.convertToBlob();
      for (const name of files) clipboardData.items.add(new File([blob], name, { type: 'image/png' }));
      if (words) clipboardData.setData('text/plain', words);
      // dispatchEvent returns false when a handler cancels the event, which works only because it
      // is cancelable. The negation therefore means that the page took the paste itself.
      return !field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    },
    { words: text, files: names },
  );
  expect(isTaken).toBe(count > 0);
  await expect.poll(() => page.locator('#agent-image-queue img').count()).toBe(count);
});
